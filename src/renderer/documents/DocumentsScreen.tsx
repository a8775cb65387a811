/*
 * Joins the document list with searching, selecting, uploading, exporting, importing and deleting.
 * The search text, filters, order and tag form one query for `useDocumentList`; its rows feed the
 * selection, and the selection feeds the actions on many documents. Uploads and actions get the
 * list's `reload`, so their results can show up in the rows. `DocumentListState` hands the rows to
 * `DocumentsListPanel`, whose clicks come back here as handlers. Messages are gathered too: errors
 * go to one line above the tools, and passing notes share a place with the refresh line.
 */
import { useState } from "react";
import type { ListedDocument } from "../../domain/repositories/DocumentRepository.ts";
import { documentFormatOf } from "../../domain/utils/documentFormat.ts";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { LineNote } from "../kit/controls/LineNote.tsx";
import { Token } from "../kit/controls/Token.tsx";
import { useNewestError } from "../kit/hooks/useNewestError.ts";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { useTimedState } from "../kit/hooks/useTimedState.ts";
import { RefreshLine } from "../kit/RefreshLine.tsx";
import { useSelection } from "../kit/rows/useSelection.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionNavBar } from "../nav/SectionNavBar.tsx";
import { useIsAdmin } from "../profile/useIsAdmin.ts";
import { MergeDraftBanner } from "../upload/MergeDraftBanner.tsx";
import { UploadDialogs } from "../upload/UploadDialogs.tsx";
import { useUploadFlow } from "../upload/useUploadFlow.ts";
import { ArchiveMenu } from "./ArchiveMenu.tsx";
import { DocumentListState } from "./DocumentListState.tsx";
import { DocumentsListPanel, keyOfDocument } from "./DocumentsListPanel.tsx";
import { DocumentTools } from "./DocumentTools.tsx";
import { documentName } from "./documentName.ts";
import { FirstUploadHint } from "./FirstUploadHint.tsx";
import { SelectedDocuments } from "./SelectedDocuments.tsx";
import { UploadQueue } from "./UploadQueue.tsx";
import { useDocumentActions } from "./useDocumentActions.ts";
import { type DocumentQuery, useDocumentList } from "./useDocumentList.ts";
import { useExport } from "./useExport.ts";
import { useFileOpener } from "./useFileOpener.ts";
import { useFirstUploadHint } from "./useFirstUploadHint.ts";
import { useImport } from "./useImport.ts";
import "./DocumentsScreen.css";

/**
 * `onHome`, `onOpenChat` and `openViewTab` are not unpacked by the component; they travel together
 * in `ways` to the navigation bar.
 */
type Props = {
  activeGroup: string | null;
  onBack: () => void;
  onHome: () => void;
  onOpenChat: () => void;
  /** Gets the local id. */
  onOpenDocument: (id: number) => void;
  /**
   * Used twice: by the navigation bar and by the rows.
   */
  openViewTab: OpenViewTab;
  /** Only documents with this tag, until the user wants to see all. */
  initialTagId?: number | string | null;
  /**
   * When it is missing, the filter token shows the number instead, as in "Тег: #12".
   */
  initialTagName?: string;
};

/** The documents of the group, and all that brings them here, finds them and takes them away. */
export function DocumentsScreen({
  activeGroup,
  initialTagId = null,
  initialTagName,
  onBack,
  onOpenDocument,
  ...ways
}: Props) {
  const [typed, setTyped] = useState("");
  // The field shows `typed` at once, while the list is asked for `search`. Trimming comes first,
  // so "смета" and "смета " are one and the same search.
  const search = useSettled(typed.trim());
  const [statusFilter, setStatusFilter] = useState("");
  const [sortBy, setSortBy] = useState<DocumentQuery["sortBy"]>("");
  // Read on the first render only, so a later change of the prop does not bring back a filter the
  // user removed. A tag "12" becomes 12; null is kept apart because `Number(null)` would give 0,
  // which is not null and would count as a tag.
  const [tagId, setTagId] = useState(initialTagId === null ? null : Number(initialTagId));
  const isAdmin = useIsAdmin();

  // These same values also go to `DocumentListState`, so what it says fits the query that was
  // asked.
  const query = { search, status: statusFilter, sortBy, tagId };
  const list = useDocumentList(activeGroup, query);
  const { refresh } = list.server;
  // Before the first answer there is no `data`, and the selection works on an empty list.
  const selection = useSelection({
    rows: list.data?.rows ?? [],
    keyOf: keyOfDocument,
    readKeys: list.readKeys,
  });
  const { countHidden, reload } = list;
  // The whole selection is spread in, so the actions work on the same set of documents that the
  // rows show as selected.
  const actions = useDocumentActions({ group: activeGroup, ...selection, countHidden, reload, refresh });
  const exporting = useExport(activeGroup);
  const importing = useImport(activeGroup);
  const hint = useFirstUploadHint();
  // Dismisses the newcomers' hint as well as reloading, since somebody who has uploaded a file no
  // longer needs it.
  const upload = useUploadFlow(activeGroup, () => {
    hint.dismiss();
    list.reload();
  });
  const { step, isSending, notice } = upload.state;
  // During these three steps the first-upload hint stays hidden, even if it has not been
  // dismissed.
  const isNaming = ["method", "names", "merge"].includes(step);

  const opener = useFileOpener();
  const [openNote, setOpenNote] = useTimedState<string | null>(null, 4000);
  // A text goes to its card by local id, so it opens even without a `server_id`. Another format
  // needs the server's id: with null nothing happens, and the note appears only once `open` has
  // resolved to something truthy.
  async function openFile(document: ListedDocument) {
    // The card shows a text as well as any program.
    if (documentFormatOf(document) === "txt") onOpenDocument(document.id);
    else if (document.server_id !== null && (await opener.open(document.server_id))) {
      setOpenNote(`Файл открыт: ${documentName(document)}`);
    }
  }

  // The two calls are independent. `refresh` is told that the user asked for it, while a failed
  // sync is swallowed and leaves no message.
  function refreshAll() {
    refresh({ userRefresh: true });
    // What colleagues have deleted further back in a long list would stay.
    callDomain("docs.sync").catch(() => {});
  }

  // The ids are put into an array before the selection is cleared, so the export keeps its own
  // list of what to take.
  function exportSelected() {
    exporting.start([...selection.selected]);
    selection.clear();
  }

  const error = useNewestError([...actions.errors, opener.error], list.data?.rows);
  // A note about an opened file goes before the upload's notice, which shows again once `openNote`
  // is back to null.
  const passingNote = openNote ?? notice;
  // The rows would move under the hand for a note that goes by itself.
  const state = passingNote ? (
    <LineNote>{passingNote}</LineNote>
  ) : (
    <RefreshLine {...list.server} isEmpty={list.isEmpty} />
  );
  // `state` is handed over twice: to `DocumentListState` as its own head, and inside the panel's
  // head, below the commands for selected documents. A count of 0 is turned into undefined, so the
  // header gets no number for an empty list. `isAdmin` decides on both the archive menu and the
  // right to stop processing.
  return (
    <div className="screen listing documents-screen">
      <ScreenHeader
        title="Документы"
        count={list.count || undefined}
        state={list.busyCount > 0 && <Badge tone="warning">{list.busyCount} в обработке</Badge>}
        backLabel="Назад"
        onBack={onBack}
      >
        <SectionNavBar {...ways} documentsActive addressGroup={activeGroup} addressSection="documents" />
      </ScreenHeader>
      <div className="document-news">
        {tagId !== null && (
          <div>
            <Token
              name={`Тег: ${initialTagName || `#${tagId}`}`}
              label="Убрать фильтр по тегу"
              title="Показать все документы"
              onRemove={() => setTagId(null)}
            />
          </div>
        )}
        {error && <ErrorLine>{error}</ErrorLine>}
        {hint.isOn && list.data && !isNaming && <FirstUploadHint onDismiss={hint.dismiss} />}
        <UploadQueue />
        <MergeDraftBanner {...upload} />
      </div>
      <DocumentTools
        {...{ statusFilter, sortBy, onOpenDocument }}
        search={typed}
        processing={list.processing}
        onSearch={setTyped}
        onStatusFilter={setStatusFilter}
        onSortBy={setSortBy}
        onRefresh={refreshAll}
        archive={isAdmin && <ArchiveMenu {...{ exporting, importing }} />}
      >
        <Button
          tone="accent"
          icon="upload"
          title="Выбрать файлы на компьютере; перед отправкой предложим назвать каждый"
          busy={isSending || step === "picking" || step === "reading"}
          busyLabel="Загрузка…"
          onClick={upload.flow.start}
        >
          Загрузить файлы
        </Button>
      </DocumentTools>
      <div className="document-notes">
        {exporting.note && (
          <LineNote icon="download" closeLabel="Скрыть статус экспорта" onClose={exporting.dismiss}>
            {exporting.note}
          </LineNote>
        )}
        {importing.note && (
          <LineNote icon="upload" closeLabel="Скрыть статус импорта" onClose={importing.dismiss}>
            {importing.note}
          </LineNote>
        )}
        {actions.massNote && (
          <LineNote icon="info" onClose={() => actions.setMassNote(null)}>
            {actions.massNote}
          </LineNote>
        )}
      </div>
      <DocumentListState {...query} list={list} head={state}>
        {(rows) => (
          <DocumentsListPanel
            {...rows}
            processing={list.processing}
            selection={selection}
            leaving={actions.leaving}
            openingId={opener.openingId}
            onOpenDocument={onOpenDocument}
            openViewTab={ways.openViewTab}
            onOpenFile={openFile}
            canStop={isAdmin}
            massBusy={actions.massBusy}
            onStopRow={actions.askToStop}
            onDelete={actions.askToDelete}
            head={
              <>
                <SelectedDocuments
                  {...{ selection, actions }}
                  canStop={isAdmin}
                  onMassExport={exportSelected}
                />
                {state}
              </>
            }
          />
        )}
      </DocumentListState>
      {actions.questions}
      <UploadDialogs {...upload} />
    </div>
  );
}
