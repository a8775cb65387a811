import { type RefObject, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useDrawAll } from "../hooks/useDrawAll.ts";
import { findRow, type RowKey, type RowPlace } from "./findRow.ts";
import { stackRows } from "./stackRows.ts";

/** Rows come and go so many at a time, and one batch ahead of need: most steps of a scroll then draw nothing. */
const BATCH = 4;
const COMPACT_BELOW = 900;
const HEADING_HEIGHT = 40;

/** In page pixels. A list narrower than 900 of them is compact, and has the class of that name. */
export type RowHeight<Row> = number | { wide: number; compact: number } | ((row: Row | undefined) => number);

type List<Row> = {
  rows: readonly (Row | undefined)[];
  keyOf: (row: Row) => RowKey;
  rowHeight: RowHeight<Row>;
  sections?: { count: number }[];
  query?: unknown;
};

/** Which rows have to be drawn, and where. */
export function useRowsInSight<Row>(
  scroller: RefObject<HTMLElement | null>,
  { rows, keyOf, rowHeight, sections, query }: List<Row>,
) {
  const [sight, setSight] = useState({ from: 0, to: 0, isCompact: false });
  const { isCompact } = sight;
  /** The row at the upper edge, and how much of it is above. */
  const top = useRef<RowPlace & { hidden: number }>(null);
  /** Since somebody has searched the page for something. */
  const isWhole = useRef(false);

  const { length } = rows;
  const height = typeof rowHeight === "object" ? rowHeight[isCompact ? "compact" : "wide"] : rowHeight;
  // Rows of one height stay where they are when others are read in their place.
  const measured = typeof height === "function" ? rows : null;
  const stack = useMemo(() => {
    const heightOf = (index: number) => (typeof height === "number" ? height : height(measured?.[index]));
    const sizes = sections?.map(({ count }) => count);
    return stackRows(length, heightOf, { sections: sizes, headingHeight: sizes ? HEADING_HEIGHT : 0 });
  }, [length, height, measured, sections]);

  const look = useEffectEvent(() => {
    const list = scroller.current;
    // A list in a hidden tab has no height. What it drew last is right when it is shown again.
    if (!list?.clientHeight) return;
    const { scrollTop, clientHeight, clientWidth } = list;
    const index = stack.indexAt(scrollTop);
    const row = rows[index];
    top.current = { index, key: row && keyOf(row), hidden: scrollTop - stack.topOf(index) };
    const last = stack.indexAt(scrollTop + clientHeight);
    const next = {
      from: isWhole.current ? 0 : Math.max(0, Math.floor(index / BATCH - 1) * BATCH),
      to: isWhole.current ? rows.length : Math.min(Math.ceil((last + 1) / BATCH + 1) * BATCH, rows.length),
      isCompact: clientWidth < COMPACT_BELOW,
    };
    const isNew = next.from !== sight.from || next.to !== sight.to || next.isCompact !== isCompact;
    if (isNew) setSight(next);
  });

  useDrawAll(scroller, () => {
    isWhole.current = true;
    flushSync(look);
  });

  useLayoutEffect(() => {
    const list = scroller.current;
    if (!list) return;
    // Both are told right before the page is drawn: what has come into sight must be there by then.
    const lookAtOnce = () => flushSync(look);
    const observer = new ResizeObserver(lookAtOnce);
    observer.observe(list);
    list.addEventListener("scroll", lookAtOnce, { passive: true });
    return () => {
      observer.disconnect();
      list.removeEventListener("scroll", lookAtOnce);
    };
  }, [scroller]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list begins at its top
  useLayoutEffect(() => {
    top.current = null;
    scroller.current?.scrollTo(0, 0);
  }, [scroller, query]);

  const keepPlace = useEffectEvent(() => {
    const list = scroller.current;
    // At its very top a list shows what has come before.
    if (!list?.scrollTop || !top.current) return;
    list.scrollTop = stack.topOf(findRow(rows, keyOf, top.current)) + top.current.hidden;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever rows have moved
  useLayoutEffect(() => {
    keepPlace();
    look();
  }, [rows, stack]);

  return { stack, ...sight };
}
