import type { ReactNode } from "react";
import "./Fragments.css";

/**
 * Pieces of documents, one under the other. Each is an `li`, with its text in the class `fragment-text` and buttons in
 * `fragment-commands`.
 */
export function Fragments({ children }: { children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: from here the keyboard scrolls them
    <ol className="fragments" tabIndex={0}>
      {children}
    </ol>
  );
}
