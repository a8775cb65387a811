import type { ReactNode } from "react";
import "./SignInPage.css";

/** A narrow column in the middle of an otherwise empty window. */
export function SignInPage({ children }: { children: ReactNode }) {
  return (
    <main className="sign-in">
      <div className="sign-in-column">{children}</div>
    </main>
  );
}
