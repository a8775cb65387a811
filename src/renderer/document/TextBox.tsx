import "./TextBox.css";

/** The text of a file, as it stands there. A long one scrolls. */
export function TextBox({ children }: { children: string }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it, too
    <div className="text-box" tabIndex={0}>
      {children}
    </div>
  );
}
