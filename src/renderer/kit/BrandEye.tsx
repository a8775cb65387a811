/**
 * Draws the mark as a single path in the current text colour; the even-odd rule makes its nested
 * outlines alternate between filled and empty.
 */
const EYE =
  "M3 60C36 22 64 6 95 6s59 16 92 54c-33 38-61 54-92 54S36 98 3 60Zm19 0c26 27 49 39 73 39s47-12 73-39c-26-27-49-39-73-39S48 33 22 60Z" +
  "M95 31a29 29 0 1 0 0 58a29 29 0 1 0 0-58Zm9 10a9 9 0 1 1 0 18a9 9 0 1 1 0-18Z";

/** The mark of the product. */
export function BrandEye({ width = 38, className }: { width?: number; className?: string }) {
  // The height keeps the 190 by 120 proportion: width 38 gives 24.
  return (
    <svg
      className={className}
      width={width}
      height={Math.round((width * 120) / 190)}
      viewBox="0 0 190 120"
      fill="currentColor"
      fillRule="evenodd"
      aria-hidden="true"
      focusable="false"
    >
      <path d={EYE} />
    </svg>
  );
}
