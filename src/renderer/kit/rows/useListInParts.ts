import { useCallback, useMemo, useRef, useState } from "react";
import type { ChatEvents } from "../../../domain/utils/bridgeEvents.ts";
import type { ListPart, PartOfList } from "../../../domain/utils/listPart.ts";
import { useLiveData } from "../useLiveData.ts";

const FIRST_PART: ListPart = { offset: 0, limit: 100 };

/**
 * A long list of which only what is in sight gets read, and read again as `useLiveData` does it. Its `data` are
 * properties of `Rows`. `readPart` must keep its identity (`useCallback`): another one reads another list.
 */
export function useListInParts<Answer extends PartOfList<unknown>>(
  readPart: (part: ListPart) => Promise<Answer>,
  eventKind?: keyof ChatEvents,
) {
  const [wanted, setWanted] = useState({ readPart, part: FIRST_PART });
  const part = wanted.readPart === readPart ? wanted.part : FIRST_PART;
  const known = useRef<readonly unknown[]>([]);
  const read = useCallback(async () => {
    const answer = await readPart(part);
    const items = keepUnchanged(known.current, answer.items);
    known.current = items;
    return { readPart, answer: { ...answer, items } };
  }, [readPart, part]);
  const { data, error, reload } = useLiveData(read, eventKind);
  const isOnView = data?.readPart === readPart;

  const onShow = useCallback(
    (from: number, to: number) => {
      const isKnown = from >= part.offset && to <= part.offset + part.limit;
      // While another list is on its way, what is shown still belongs to the one before.
      if (isKnown || !isOnView) return;
      // And many before and after them, so that they are there when they come into sight.
      const around = 3 * (to - from);
      setWanted({ readPart, part: { offset: Math.max(0, from - around), limit: to - from + 2 * around } });
    },
    [readPart, part, isOnView],
  );

  const list = useMemo(() => {
    if (!data) return undefined;
    const { offset, items, total } = data.answer;
    const rows = new Array<Answer["items"][number] | undefined>(total);
    for (const [index, row] of items.entries()) rows[offset + index] = row;
    return { rows, query: data.readPart };
  }, [data]);

  return {
    data: list && { ...list, onShow },
    /** The whole answer, with what the command tells besides the rows. */
    answer: data?.answer,
    error,
    reload,
    /** For `useSelection`. */
    readKeys: async () => (await readPart({ offset: 0, limit: 0, withIds: true })).ids ?? [],
  };
}

/** A row that is read again as it was stays the same object, and is not drawn anew. */
function keepUnchanged<Row>(old: readonly unknown[], rows: Row[]) {
  const known = new Map(old.map((row) => [JSON.stringify(row), row as Row]));
  return rows.map((row) => known.get(JSON.stringify(row)) ?? row);
}
