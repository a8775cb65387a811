import { type ComponentProps, type ReactNode, useCallback, useEffect, useRef, type WheelEvent } from "react";
import type { RowKey } from "./findRow.ts";
import { Row as RowInList } from "./Row.tsx";
import { useActiveRow } from "./useActiveRow.ts";
import { type RowSelection, useRowEvents } from "./useRowEvents.ts";
import { type RowHeight, useRowsInSight } from "./useRowsInSight.ts";
import "./Rows.css";

type Props<Row> = {
  /** The accessible name. */
  label: string;
  /** In their order; a row that has not been read yet is missing. */
  rows: readonly (Row | undefined)[];
  keyOf: (row: Row) => RowKey;
  rowHeight: RowHeight<Row>;
  /** What the row says. All of it is one button. */
  children: (row: Row) => ReactNode;
  /** The properties of that button; it has `aria-disabled` where there is nothing to open. */
  opener: (row: Row) => ComponentProps<"button">;
  /** What stands at the end of the row and has controls of its own. */
  end?: (row: Row) => ReactNode;
  classOf?: (row: Row) => string | undefined;
  /** Stays above the rows. */
  head?: ReactNode;
  /** Follows the last row. */
  foot?: ReactNode;
  /** A heading over each so many rows, which stays in sight while they pass. */
  sections?: { heading: string; count: number }[];
  selection?: RowSelection<Row>;
  /** The list of another query begins at its top; the same list read again keeps its place. */
  query?: unknown;
  /** Tells which rows are drawn; `to` is the first that is not. */
  onShow?: (from: number, to: number) => void;
  className?: string;
};

/**
 * A list of any length, which draws only the rows in sight. It scrolls by itself, so its height must have an end. For
 * Tab it is one stop; arrows, Home, End and the Page keys walk through it, Enter opens, Space selects. A row is drawn
 * anew only when it is another object, or when one of the functions that draw it is: in long lists they should stay.
 */
export function Rows<Row>(props: Props<Row>) {
  const { label, rows, keyOf, children, opener, end, classOf, sections, selection, onShow } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const { stack, from, to, isCompact } = useRowsInSight(scroller, props);
  const activeRow = useActiveRow(scroller, { rows, keyOf, stack });
  const events = useRowEvents(activeRow, props);
  const { active } = activeRow;

  useEffect(() => {
    if (to > 0) onShow?.(from, to);
  }, [onShow, from, to]);

  const labelOf = selection?.labelOf;
  const draw = useCallback(
    (row: Row) => ({
      className: classOf?.(row),
      opener: opener(row),
      content: children(row),
      end: end?.(row),
      boxLabel: labelOf?.(row),
    }),
    [classOf, opener, children, end, labelOf],
  );

  return (
    <div className={["rows", isCompact && "compact", props.className].filter(Boolean).join(" ")}>
      {props.head && <div className="rows-head">{props.head}</div>}
      <div ref={scroller} className="rows-scroller" {...events} onWheel={scrollBackInLowWindow}>
        {stack.blocks.map((block, number) => {
          const section = sections?.[number];
          return (
            <section key={section?.heading ?? ""} className="rows-section" style={{ height: block.height }}>
              {section && (
                <h2 style={{ height: stack.headingHeight }}>
                  {section.heading} <span>{section.count}</span>
                </h2>
              )}
              <ul aria-label={section?.heading ?? label}>
                {indexesIn(block, { from, to, active }).map((index) => {
                  const row = rows[index];
                  const top = stack.topOf(index);
                  return (
                    <RowInList
                      key={row === undefined ? `#${index}` : keyOf(row)}
                      row={row}
                      index={index}
                      position={index - block.from + 1}
                      count={block.to - block.from}
                      top={top - block.top}
                      height={stack.bottomOf(index) - top}
                      isActive={index === active}
                      isSelected={selection && row !== undefined && selection.selected.has(keyOf(row))}
                      draw={draw}
                    />
                  );
                })}
              </ul>
            </section>
          );
        })}
        {props.foot}
      </div>
    </div>
  );
}

/** There the list doesn't scroll before its screen is at its end, and its first rows may be out of sight by then. */
function scrollBackInLowWindow({ deltaY, currentTarget: list }: WheelEvent<HTMLElement>) {
  if (deltaY < 0 && getComputedStyle(list).overflowY === "hidden") list.scrollBy(0, deltaY);
}

/** The active row stays even when it is out of sight: the focus would go with it. */
function indexesIn(block: { from: number; to: number }, drawn: { from: number; to: number; active: number }) {
  const from = Math.max(block.from, drawn.from);
  const to = Math.min(block.to, drawn.to);
  const indexes = Array.from({ length: Math.max(0, to - from) }, (_, offset) => from + offset);
  const { active } = drawn;
  if (active < block.from || active >= block.to || indexes.includes(active)) return indexes;
  return active < from ? [active, ...indexes] : [...indexes, active];
}
