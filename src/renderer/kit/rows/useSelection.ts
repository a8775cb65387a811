import { useState } from "react";
import { say } from "../../lib/say.ts";
import type { RowKey } from "./findRow.ts";

type List<Row, Key> = {
  rows: readonly (Row | undefined)[];
  keyOf: (row: Row) => Key;
  /** Reads the keys of all rows, in their order, where some of them are missing. */
  readKeys?: () => Promise<Key[]>;
};

export type Selected = Pick<ReturnType<typeof useSelection>, "selected" | "allSelected" | "toggleAll">;

/** The chosen rows of a list. They stay chosen while a search or a filter hides them. */
export function useSelection<Row, Key extends RowKey>({ rows, keyOf, readKeys }: List<Row, Key>) {
  const [selected, setSelected] = useState<ReadonlySet<Key>>(new Set());
  const allSelected =
    rows.length > 0 &&
    selected.size >= rows.length &&
    rows.every((row) => row === undefined || selected.has(keyOf(row)));

  async function select(from: number, to: number, isSelected: boolean) {
    const range = rows.slice(from, to + 1);
    const known = range.filter((row) => row !== undefined).map(keyOf);
    const isWhole = known.length === range.length;
    // Rows whose keys cannot be read stay as they are, and their boxes say so.
    const all = isWhole ? null : await readKeys?.().catch(() => null);
    const keys = all?.slice(from, to + 1) ?? known;
    setSelected((old) => {
      const changed = new Set(old);
      for (const key of keys) isSelected ? changed.add(key) : changed.delete(key);
      return changed;
    });
    const change = isSelected ? "Выбрано" : "Выбор снят";
    say(keys.length > 1 ? `${change}: ${keys.length}` : change);
  }

  return {
    selected,
    allSelected,
    select,
    toggleAll: () => select(0, rows.length - 1, !allSelected),
    deselect: (keys: Iterable<Key>) => setSelected((old) => old.difference(new Set(keys))),
    clear: () => setSelected(new Set()),
  };
}
