import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import { findRow, type RowKey, type RowPlace } from "./findRow.ts";
import type { RowStack } from "./stackRows.ts";

type List<Row> = { rows: readonly (Row | undefined)[]; keyOf: (row: Row) => RowKey; stack: RowStack };

/** The one row that has the focus, or gets it when Tab comes to the list. */
export function useActiveRow<Row>(
  scroller: RefObject<HTMLElement | null>,
  { rows, keyOf, stack }: List<Row>,
) {
  const [place, setPlace] = useState<RowPlace>({ index: 0 });
  const active = Math.min(findRow(rows, keyOf, place), rows.length - 1);
  const hasFocus = useRef(false);
  const isOnTheWay = useRef(false);

  function setActive(index: number) {
    const row = rows[index];
    const key = row && keyOf(row);
    setPlace((old) => (old.index === index && old.key === key ? old : { index, key }));
  }

  useLayoutEffect(() => {
    // While a dialog goes, and gives the focus back, no events are heard.
    if (scroller.current?.contains(document.activeElement)) hasFocus.current = true;
    // The row that had the focus is gone, or stands here anew because it has been read by now.
    const isLost = hasFocus.current && document.activeElement === document.body;
    const isMoved = isOnTheWay.current;
    if (!isMoved && !isLost) return;
    isOnTheWay.current = false;
    const row = scroller.current?.querySelector<HTMLElement>(`[data-index="${active}"] > .row-main`);
    row?.focus({ preventScroll: true });
    // In a low window a part of the list lies below the edge of its screen.
    if (isMoved) row?.scrollIntoView({ block: "nearest" });
  });

  /** Takes the focus to a row and shows it whole. */
  function moveTo(index: number) {
    const list = scroller.current;
    if (!list) return;
    isOnTheWay.current = true;
    setActive(index);
    const highest = stack.bottomOf(index) - list.clientHeight;
    const lowest = stack.topOf(index) - stack.headingHeight;
    list.scrollTop = Math.max(highest, Math.min(list.scrollTop, lowest));
  }

  /** Where a key leads from the active row; null when it leads nowhere. */
  function destinationOf(key: string) {
    const page = (scroller.current?.clientHeight ?? 0) - stack.headingHeight;
    switch (key) {
      case "ArrowDown":
        return Math.min(active + 1, rows.length - 1);
      case "ArrowUp":
        return Math.max(active - 1, 0);
      case "PageDown":
        return stack.indexAt(stack.topOf(active) + page);
      case "PageUp":
        return stack.indexAt(stack.bottomOf(active) - page);
      case "Home":
        return 0;
      case "End":
        return rows.length - 1;
      default:
        return null;
    }
  }

  return { active, hasFocus, setActive, moveTo, destinationOf };
}
