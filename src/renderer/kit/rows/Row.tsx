import { type ComponentProps, memo, type ReactNode, useLayoutEffect, useRef } from "react";
import "../controls/Choice.css";
import { RowShape } from "./RowShape.tsx";

type RowContent = {
  className?: string;
  opener: ComponentProps<"button">;
  content: ReactNode;
  end?: ReactNode;
  /** Names the box that selects the row. */
  boxLabel?: string;
};

type Props<Row> = {
  /** Missing while it has not been read. */
  row: Row | undefined;
  index: number;
  /** Counted from one, of the rows under the same heading. */
  position: number;
  count: number;
  top: number;
  height: number;
  /** The row on which Tab stops. */
  isActive: boolean;
  /** Undefined where rows cannot be selected. */
  isSelected?: boolean;
  draw: (row: Row) => RowContent;
};

/** One row in its place. It is drawn anew only when something of its own changes, not when others come into sight. */
export const Row = memo(RowInPlace) as typeof RowInPlace;

function RowInPlace<Data>({
  row,
  index,
  position,
  count,
  top,
  height,
  isActive,
  isSelected,
  draw,
}: Props<Data>) {
  const ref = useRef<HTMLLIElement>(null);
  // The whole list is one stop for Tab, which leads from the active row to its commands and then out of the list.
  useLayoutEffect(() => {
    for (const control of ref.current?.querySelectorAll<HTMLElement>("button, select, a[href]") ?? []) {
      control.tabIndex = isActive ? 0 : -1;
    }
  });

  const drawn = row === undefined ? null : draw(row);
  return (
    <li
      ref={ref}
      className={["list-row", isSelected && "selected", drawn?.className].filter(Boolean).join(" ")}
      style={{ top, height }}
      data-index={index}
      aria-setsize={count}
      aria-posinset={position}
    >
      {drawn && isSelected !== undefined && (
        <label className="checkbox">
          <input type="checkbox" checked={isSelected} readOnly tabIndex={-1} aria-label={drawn.boxLabel} />
        </label>
      )}
      {drawn ? (
        <button type="button" {...drawn.opener} className="row-main">
          {drawn.content}
        </button>
      ) : (
        <button type="button" className="row-main" aria-label="Загрузка…" aria-disabled>
          <RowShape index={index} />
        </button>
      )}
      {drawn?.end && <div className="row-end">{drawn.end}</div>}
    </li>
  );
}
