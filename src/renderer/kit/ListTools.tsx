import type { ReactNode } from "react";
import { ErrorLine } from "./controls/ErrorLine.tsx";
import "./ListTools.css";

type Props = {
  children: ReactNode;
  /** Why the last command failed. */
  error: string | null;
  /** How the list stands to the server. */
  state?: ReactNode;
};

/** What can be done with a list of words, above it, and what is going on. */
export function ListTools({ children, error, state }: Props) {
  return (
    <div className="list-tools">
      <div>{children}</div>
      <div className="list-tools-state">
        {error && <ErrorLine>{error}</ErrorLine>}
        {state}
      </div>
    </div>
  );
}
