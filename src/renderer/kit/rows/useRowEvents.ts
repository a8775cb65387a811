import {
  type ChangeEvent,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent as ReactMouseEvent,
  useRef,
} from "react";
import { findRow, type RowKey, type RowPlace } from "./findRow.ts";
import type { useActiveRow } from "./useActiveRow.ts";

export type RowSelection<Row> = {
  selected: ReadonlySet<RowKey>;
  /** Names the box of a row. */
  labelOf: (row: Row) => string;
  /** Selects the rows from one index to another, both included, or takes them out of the selection. */
  select: (from: number, to: number, isSelected: boolean) => void;
};

type List<Row> = {
  rows: readonly (Row | undefined)[];
  keyOf: (row: Row) => RowKey;
  selection?: RowSelection<Row>;
};

/** What keys and pointer do in a list, for the element around its rows. */
export function useRowEvents<Row>(
  { active, hasFocus, setActive, moveTo, destinationOf }: ReturnType<typeof useActiveRow>,
  { rows, keyOf, selection }: List<Row>,
) {
  /** From here the next selection with Shift reaches. */
  const lastPicked = useRef<RowPlace>({ index: 0 });

  function pick(index: number, { withShift }: { withShift: boolean }) {
    const row = rows[index];
    if (!selection || row === undefined) return;
    const start = withShift ? findRow(rows, keyOf, lastPicked.current) : index;
    const isSelected = selection.selected.has(keyOf(row));
    selection.select(Math.min(start, index), Math.max(start, index), !isSelected);
    lastPicked.current = { index, key: keyOf(row) };
  }

  return {
    onFocus({ target }: FocusEvent) {
      hasFocus.current = true;
      const index = indexOf(target);
      if (index !== null) setActive(index);
    },

    onBlur() {
      hasFocus.current = false;
    },

    onKeyDown(event: KeyboardEvent) {
      const { target, key, shiftKey, altKey } = event;
      if (altKey || indexOf(target) === null || isField(target)) return;
      const next = destinationOf(key);
      if (next !== null) {
        if (shiftKey) selection?.select(Math.min(active, next), Math.max(active, next), true);
        moveTo(next);
      } else if (selection && key === " " && isOpener(target)) {
        pick(active, { withShift: shiftKey });
      } else if (selection && isSelectAll(event)) {
        selection.select(0, rows.length - 1, true);
      } else return;
      event.preventDefault();
    },

    /** Ahead of the row's own click: with Ctrl or Shift it is selected and not opened. */
    onClickCapture(event: ReactMouseEvent) {
      const index = indexOf(event.target);
      const isSelecting = event.shiftKey || event.ctrlKey || event.metaKey;
      if (!selection || index === null || !isSelecting || !isOpener(event.target)) return;
      event.stopPropagation();
      pick(index, { withShift: event.shiftKey });
    },

    onChange({ target, nativeEvent }: ChangeEvent) {
      const index = indexOf(target);
      if (index === null || !target.matches(".list-row > .checkbox > input")) return;
      // A box changes by a click, also when it is pressed by key.
      pick(index, { withShift: nativeEvent instanceof MouseEvent && nativeEvent.shiftKey });
    },
  };
}

function indexOf(target: EventTarget) {
  const row = target instanceof Element ? target.closest<HTMLElement>("[data-index]") : null;
  return row && Number(row.dataset.index);
}

const isField = (target: EventTarget) =>
  target instanceof Element && target.matches("input:not([type=checkbox]), select, textarea");

/** By the place of the key: in the Russian layout it gives another letter. */
const isSelectAll = ({ code, ctrlKey, metaKey }: KeyboardEvent) => code === "KeyA" && (ctrlKey || metaKey);

const isOpener = (target: EventTarget) => target instanceof Element && target.closest(".row-main") !== null;
