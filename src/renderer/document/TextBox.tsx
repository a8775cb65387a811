import "./TextBox.css";

/** Some pages of text, up to the end of their last line, or to a blank in one that has no end for long. */
const PARTS = /.{1,5000}(?:[^\n]{0,20000}(?:[ \n]|$)|[^\n]{20000})/gsu;

/** The text of a file, as it stands there. A long one scrolls. */
export function TextBox({ children }: { children: string }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it, too
    <div className="text-box" tabIndex={0}>
      {children.match(PARTS)?.map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a part is nothing but its place in the text
        <div key={index}>{part}</div>
      ))}
    </div>
  );
}
