import type { ReactNode } from "react";
import "./Wave.css";

/** Five bars that breathe: somebody speaks, or the assistant thinks. */
export function Wave() {
  return (
    <span className="wave" aria-hidden="true">
      <i />
      <i />
      <i />
      <i />
      <i />
    </span>
  );
}

/** What the assistant is doing. Without words the line is empty and keeps its place. */
export function WaveLine({ children }: { children?: ReactNode }) {
  return (
    <p className="wave-line" role="status">
      {children && <Wave />}
      {children}
    </p>
  );
}
