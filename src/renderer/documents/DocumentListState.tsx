/*
 * Decides what stands in place of the document list: placeholder rows, a failure, a reason for
 * emptiness, or the rows themselves. Waiting for the server is settled first, and only then does
 * `LoadState` choose by the data and error of the list. The rest of the query serves only to word
 * the reason when no rows are there.
 */
import type { ReactNode } from "react";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { LoadFailure } from "../kit/LoadFailure.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { NothingStored } from "../kit/NothingStored.tsx";
import { NothingFound } from "../kit/rows/NothingFound.tsx";
import { Said } from "../kit/Said.tsx";
import type { DocumentQuery, useDocumentList } from "./useDocumentList.ts";
import "./DocumentListState.css";

type List = ReturnType<typeof useDocumentList>;

type Props = DocumentQuery & {
  list: List;
  /** Stands where the head of the rows will be. */
  head: ReactNode;
  children: (rows: NonNullable<List["data"]>) => ReactNode;
};

/** The rows, or why there are none. */
export function DocumentListState({ list, head, children, ...query }: Props) {
  // One placeholder for all kinds of waiting, with the head in place already.
  const toCome = (
    <div className="documents-to-come">
      <div className="rows-head">{head}</div>
      <Loading rows={10} rowHeight={36} />
    </div>
  );
  // Comes before `LoadState`, so whatever data or error the list holds is not looked at while the
  // server is awaited.
  if (list.isServerAwaited) return <ServerAwaited {...list.server}>{toCome}</ServerAwaited>;
  // Used bare when just this query finds nothing, and inside `NothingStored` when `isEmpty` says
  // so of the list.
  const none = (
    <div className="no-documents">
      <div className="rows-head">{head}</div>
      <NoDocuments {...query} />
    </div>
  );
  return (
    <LoadState
      data={list.data}
      error={list.error}
      reload={list.reload}
      loading={toCome}
      empty={
        list.isEmpty ? (
          <NothingStored server={list.server} loading={toCome}>
            {none}
          </NothingStored>
        ) : (
          none
        )
      }
    >
      {children}
    </LoadState>
  );
}

/** Which documents have a status, and their order, can only come from the server. */
function ServerAwaited({ isRefreshing, refresh, children }: List["server"] & { children: ReactNode }) {
  // When it has answered, the list is read at once, and there is nothing to complain about.
  const hasEnded = useSettled(!isRefreshing, 1000) && !isRefreshing;
  // The settled value lags by a second, so a refresh that has just ended doesn't flash a failure.
  // The second, unsettled test takes the failure away as soon as a new refresh starts.
  if (!hasEnded) return children;
  return (
    <LoadFailure
      error="Отобрать документы по статусу и упорядочить их может только сервер, а он сейчас не отвечает."
      reload={async () => refresh({ userRefresh: true })}
    />
  );
}

/**
 * The first match wins: with both a status and a search text set, the status is named as the
 * reason.
 */
function NoDocuments({ search, status, sortBy, tagId }: DocumentQuery) {
  if (status || sortBy) return <EmptyState icon="search">Нет документов с выбранным статусом.</EmptyState>;
  if (search) return <NothingFound search={search} />;
  // Compared with null, so that an id of 0 would still count as a tag.
  if (tagId !== null)
    return (
      <EmptyState icon="tag">
        <Said>Ничего не найдено</Said>
      </EmptyState>
    );
  return (
    <EmptyState icon="fileText">
      Документов пока нет. Документы хранятся на сервере — при подключении к сети список появится
      автоматически. Чтобы загрузить новые — «Загрузить файлы» (фото, PDF, Word или текстовый файл).
    </EmptyState>
  );
}
