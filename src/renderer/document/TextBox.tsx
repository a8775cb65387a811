import { createElement, memo } from "react";
import "./TextBox.css";

/** Some pages of text, up to the end of their last line, or to a blank in one that has no end for long. */
const PARTS = /.{1,5000}(?:[^\n]{0,20000}(?:[ \n]|$)|[^\n]{20000})/gsu;

/** The text of a file, as it stands there. A long one scrolls, and takes its time, so it is drawn only when it is another. */
export const TextBox = memo(({ text }: { text: string }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it, too
  <div className="text-box" tabIndex={0}>
    {text
      .replace(/\p{Bidi_Control}/gu, "")
      .match(PARTS)
      // Written as all other elements are, it would lose the gaps that hold columns apart.
      ?.map((part, index) => createElement("div", { key: index }, part))}
  </div>
));
