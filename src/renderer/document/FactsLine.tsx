import type { ReactNode } from "react";
import "./FactsLine.css";

/** Short facts beside each other, each in a `span`. */
export function FactsLine({ children }: { children: ReactNode }) {
  return <p className="facts-line">{children}</p>;
}
