import type { ReactNode } from "react";
import "./Notice.css";

/** What has just been done, beside the control that asked for it. */
export function DoneLine({ children }: { children: ReactNode }) {
  return (
    <p className="done-line" role="status">
      {children}
    </p>
  );
}
