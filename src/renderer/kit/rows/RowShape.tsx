import "./RowShape.css";

/** What a row looks like before it is read: a name and something short at its end. */
export function RowShape({ index }: { index: number }) {
  return (
    <span className="row-shape" aria-hidden="true">
      <span style={{ width: `${WIDTHS[index % WIDTHS.length]}%` }} />
      <span />
    </span>
  );
}

/** Names are not all of one length. */
const WIDTHS = [34, 47, 28, 41, 52, 31, 38];
