import { useCallback, useContext, useEffect, useMemo, useState } from "react";
import {
  countBusyDocuments,
  documentStageFromList,
  PollingDocumentStages,
} from "../../domain/utils/documentStage.ts";
import type { ListPart } from "../../domain/utils/listPart.ts";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { useListInParts } from "../kit/rows/useListInParts.ts";
import { TabShown } from "../kit/TabShown.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { useServerRefresh } from "../kit/useServerRefresh.ts";
import { callForPart, onChatEvent } from "../lib/desktopBridge.ts";
import { usePolling } from "./usePolling.ts";
import { usePushedRefresh } from "./usePushedRefresh.ts";

/** Without a status and an order these are all documents, the last changed first. */
export type DocumentQuery = {
  search: string;
  /** Codes of the server. */
  status: string;
  sortBy: "" | "processing_status_at" | "title";
  /** Local. */
  tagId: number | null;
};

/** The documents of the group as they are on this computer, with what the server last told of them. */
export function useDocumentList(group: string | null, { search, status, sortBy, tagId }: DocumentQuery) {
  const isByServer = status !== "" || sortBy !== "";
  const query = useMemo(
    () => ({
      ...(search && { search }),
      ...(status && { status }),
      ...(sortBy && { sortBy, sortOrder: sortBy === "title" ? ("asc" as const) : ("desc" as const) }),
    }),
    [search, status, sortBy],
  );

  const readDocuments = useCallback(
    (part: ListPart) => callForPart("docs.list", { ...query, tagId }, part),
    [query, tagId],
  );
  const { data, answer, error, reload, readKeys } = useListInParts(readDocuments, "docs-updated");
  // A search alone is answered from this computer. Of what it leaves out the server would tell nothing, and a document that
  // it still works on would look as if it had failed.
  const serverQuery = isByServer ? query : null;
  // Of several files each tells more than once how far it has come.
  const changesHere = useSettled(useChangesHere(), 1000);
  const returns = useReturns();
  const server = useServerRefresh(
    ({ userRefresh, ifOld, newestOnly }) => {
      // A card may have led to the list. It would move under the hand when its own refresh comes.
      const refresh = { refresh: true, userRefresh, ifOld: ifOld && !isPushDue.current, newestOnly };
      return callForPart("docs.list", { ...serverQuery, ...refresh }, NO_ROWS);
    },
    "docs-updated",
    {
      // Only the server knows where a document belongs here that was sent or renamed, be it in another tab, and what has come
      // of its work meanwhile.
      occasion: serverQuery && JSON.stringify([serverQuery, changesHere, status && returns]),
      // With a status or an order the server is asked for each search.
      searchedInVain: !isByServer && data?.rows.length === 0 && search,
    },
  );

  // The same snapshot comes with every part of the list.
  // biome-ignore lint/correctness/useExhaustiveDependencies: its time tells whether it is another
  const processing = useMemo(() => answer?.processing, [answer?.processing.at]);
  const busyCount = countBusyDocuments(processing);
  const inWork = (answer?.items ?? []).filter((row) =>
    PollingDocumentStages.includes(documentStageFromList(row, processing).stage),
  );
  // What the server has told of its work was on its first page.
  const isAllInFront = inWork.every(({ server_id }) => processing?.knownIds?.includes(server_id ?? 0));
  usePolling(busyCount > 0 || inWork.length > 0, () => {
    // On a slow line they would pile up.
    if (!server.isRefreshing) server.refresh({ newestOnly: !sortBy && isAllInFront });
  });
  const isPushDue = usePushedRefresh(group, server.refresh);

  const isCurrent = data?.query === readDocuments;
  const isServerAwaited = isByServer && isCurrent && answer?.serverFilter.ids === null;
  const isAll = !search && !status && tagId === null && !isServerAwaited;
  const stored = useLiveData(countStored, "docs-updated");

  return {
    data,
    error,
    reload,
    readKeys,
    server,
    processing,
    busyCount,
    /** Of all documents, whatever is searched for; under a tag, of those that are shown. */
    count: tagId === null ? stored.data?.total : data?.rows.length,
    /** No document is stored here, whatever is searched for. */
    isEmpty: isAll && isCurrent && data.rows.length === 0,
    /** Only the server knows which documents have a status, and their order; it has not told yet. */
    isServerAwaited,

    /** How many of these documents the search and the filters hide. Those that somebody has deleted don't count. */
    async countHidden(ids: ReadonlySet<number>) {
      const all = callForPart("docs.list", {}, { ...NO_ROWS, withIds: true });
      const [stored, shown] = [new Set((await all).ids), new Set(await readKeys())];
      return ids.intersection(stored).difference(shown).size;
    },
  };
}

/** Counts what was changed from this computer, and not brought from the server. */
function useChangesHere() {
  const [count, setCount] = useState(0);
  useEffect(
    () =>
      onChatEvent(({ kind, payload }) => {
        if (kind === "docs-updated" && payload.offline === undefined) setCount((old) => old + 1);
      }),
    [],
  );
  return count;
}

/** Counts how often the tab came back into view. */
function useReturns() {
  const isShown = useContext(TabShown);
  const [wasShown, setWasShown] = useState(isShown);
  const [count, setCount] = useState(0);
  if (isShown !== wasShown) {
    setWasShown(isShown);
    if (isShown) setCount(count + 1);
  }
  return count;
}

const NO_ROWS: ListPart = { offset: 0, limit: 0 };

const countStored = () => callForPart("docs.list", {}, NO_ROWS);
