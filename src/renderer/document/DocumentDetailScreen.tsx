/*
 * Holds together all that concerns one open document: its row, the work running on it, its pages,
 * the open dialog and the news from the server. Data comes down from `useDocument` to the card,
 * and commands come back up as dialog names or direct calls on `work`. After a change `reloadAll`
 * reads the row again and alters `reloadKey`, which the panels with data of their own receive. The
 * status shown is worked out here from the row, a repeated reading and a stop, in that order.
 */
import { type ReactNode, useContext, useEffect, useEffectEvent, useState } from "react";
import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";
import { documentFormatOf } from "../../domain/utils/documentFormat.ts";
import { documentStatusFromRow } from "../../domain/utils/documentStage.ts";
import { DocumentPagesBlock } from "../documentPages/DocumentPagesBlock.tsx";
import { ScanSourceSection } from "../documentPages/ScanSourceSection.tsx";
import { usePageEditing } from "../documentPages/usePageEditing.tsx";
import { isReadAnew } from "../documents/readAnew.ts";
import { Button } from "../kit/controls/Button.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { useIsAwaited } from "../kit/hooks/useIsAwaited.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { LoadState } from "../kit/LoadState.tsx";
import { TabShown } from "../kit/TabShown.ts";
import { Tip } from "../kit/Tip.tsx";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionNavBar, type SectionWays } from "../nav/SectionNavBar.tsx";
import { useIsAdmin } from "../profile/useIsAdmin.ts";
import { useReportOpened } from "../tabs/useReportOpened.ts";
import { DocumentCard } from "./DocumentCard.tsx";
import { DocumentCommands, type DocumentDialog } from "./DocumentCommands.tsx";
import { DocumentEditModal } from "./DocumentEditModal.tsx";
import { DocumentFragmentsModal } from "./DocumentFragmentsModal.tsx";
import { DocumentQuestion } from "./DocumentQuestion.tsx";
import { DocumentShareModal } from "./DocumentShareModal.tsx";
import type { OpenTag } from "./DocumentTags.tsx";
import { DocumentVersionsPanel, type OpenDialogRef } from "./DocumentVersionsPanel.tsx";
import type { OpenConferenceRef } from "./TranscriptSourceSection.tsx";
import { useDocument } from "./useDocument.ts";
import { useDocumentNews } from "./useDocumentNews.ts";
import { useDocumentWork } from "./useDocumentWork.ts";
import { useProcessingTrace } from "./useProcessingTrace.ts";
import "./DocumentDetailScreen.css";

/**
 * Whatever isn't taken out by name below is passed on to the navigation bar as its ways.
 */
type Props = SectionWays & {
  documentId: number | string | null | undefined;
  activeGroup: string | null;
  autoExpandText: boolean;
  onBack: () => void;
  onOpenTagDocuments: OpenTag;
  // Whichever is left out, the screen shows no way there.
  onOpenDialogRef?: OpenDialogRef;
  onOpenConferenceRef?: OpenConferenceRef;
  /**
   * The button for it also needs a loaded document with a server id.
   */
  onAskDocNewDialog?: (doc: DocumentRow, isAwaited: () => boolean) => Promise<void>;
};

/** One document of the group. The tab host makes a new screen for each. */
export function DocumentDetailScreen({ documentId, activeGroup, autoExpandText, onBack, ...props }: Props) {
  const { onOpenTagDocuments, onOpenDialogRef, onOpenConferenceRef, onAskDocNewDialog, ...ways } = props;
  // A string such as "12" becomes 12, null becomes 0 and undefined NaN, so `useDocument` gets a
  // number in each case.
  const id = Number(documentId);
  const { doc, tags, graphError, gavPending, answer, error, reload } = useDocument(id);
  // Null both while the row is loading and for a document that has no server id, so what hangs on
  // it is absent in both cases.
  const serverId = doc?.server_id ?? null;
  const trace = useProcessingTrace(id);
  const work = useDocumentWork(doc, { group: activeGroup, reload });
  const isAdmin = useIsAdmin();
  // Makes `reloadKey` differ even when the row comes back with the same `updated_at`: going from 2
  // to 3 is enough.
  const [reloadCount, setReloadCount] = useState(0);
  /** Another one whenever the file may have changed, also by another window. */
  const reloadKey = `${reloadCount} ${doc?.updated_at}`;
  // With the row as it was then: what is typed must outlive a document that somebody else deletes.
  const [dialog, setDialog] = useState<{ name: DocumentDialog; doc: DocumentRow } | null>(null);
  // Whoever closes it late must not close the next one.
  const closeDialog = () => setDialog((open) => (open === dialog ? null : open));

  const isShown = useContext(TabShown);
  // Needs all three: a deletion started here, a row that is gone, and this tab on view. If the row
  // goes while the tab is hidden, the way back is taken once the tab is shown again.
  const isGone = work.isDeleting && doc === null && isShown;
  // Lets the effect call the latest `onBack` without depending on it; otherwise a new function
  // from the parent would run the effect again.
  const goBack = useEffectEvent(onBack);
  useEffect(() => {
    // The way back is that of the tab on view, which may be another one by now.
    if (isGone) goBack();
  }, [isGone]);

  useReportOpened("document", doc?.server_id, doc?.title || doc?.filename);

  // The row alone isn't enough: versions and the source scan are loaded by their own panels, which
  // are told by the changed key.
  function reloadAll() {
    reload();
    setReloadCount((count) => count + 1);
  }

  // For a replaced file. A stop that was meant for the former one would otherwise keep the status
  // at "stopped" until the new one is ready.
  function takeNewFile() {
    work.forgetStop();
    reloadAll();
  }

  const pages = usePageEditing({
    id,
    onNote: work.setActionNote,
    // A form would go on showing the text of the file that is being replaced. What was typed in it is kept.
    onOpen: () => setDialog(null),
    onReplaced: takeNewFile,
  });
  // Other formats have no pages that could be changed.
  const hasPages = serverId !== null && documentFormatOf(doc) === "pdf";

  // Goes before the row's own status: a row that still says "ready" counts as "processing" while
  // it is read anew. It also holds back the old `graphError` below.
  const isAnew = isReadAnew(activeGroup, doc);
  const rowStatus = isAnew ? "processing" : documentStatusFromRow(doc);
  // A stop hides every status but "ready". So "processing" turns into "stopped", while a document
  // that got finished all the same stays "ready".
  const status = work.processingStopped && rowStatus !== "ready" ? "stopped" : rowStatus;
  useDocumentNews({
    serverId,
    group: activeGroup,
    isInWork: status === "processing" || gavPending,
    answer,
    onPush: reloadAll,
    // Unlike a push, a poll also renews the trace, but only while somebody has it open.
    onPoll() {
      reloadAll();
      if (trace.isOpen) trace.reload();
    },
  });

  // The dialog and the page wizard stand outside `LoadState`, so they stay when the row disappears
  // or fails to load. During a deletion from here the "not found" message is held back, since the
  // screen is about to go back.
  return (
    <div className="screen listing of-one">
      <ScreenHeader
        title="Документ"
        backLabel="Документы"
        onBack={onBack}
        lead={
          doc &&
          serverId !== null &&
          onAskDocNewDialog && <AskButton onAsk={(isAwaited) => onAskDocNewDialog(doc, isAwaited)} />
        }
      >
        <SectionNavBar
          {...ways}
          documentsActive
          addressGroup={activeGroup}
          addressSection="documents"
          addressId={serverId}
        />
      </ScreenHeader>
      <LoadState data={doc} error={error} reload={reload} loading={<DocumentToCome />}>
        {(doc) =>
          doc === null ? (
            !work.isDeleting && <EmptyState icon="file">Документ не найден</EmptyState>
          ) : (
            <DocumentCard
              {...{ doc, tags, status, gavPending, trace, autoExpandText, onOpenConferenceRef }}
              graphError={isAnew ? null : graphError}
              onOpenTag={onOpenTagDocuments}
              commands={
                <DocumentCommands
                  doc={doc}
                  isAdmin={isAdmin}
                  busyKind={work.busyKind}
                  isDeleting={work.isDeleting}
                  actionNote={work.actionNote}
                  pages={hasPages ? pages : null}
                  onDownload={work.download}
                  onAsk={(name) => {
                    // The note belongs to the previous action, and the dialog for pages would show
                    // it again.
                    work.setActionNote(null);
                    // This `doc` is the loaded row, never null here, and the dialog keeps it as it
                    // is at the click.
                    setDialog({ name, doc });
                  }}
                />
              }
            >
              {doc.server_id !== null && (
                <>
                  <DocumentVersionsPanel
                    docId={id}
                    serverId={doc.server_id}
                    filename={doc.filename}
                    canOpenText={["txt", "md"].includes(documentFormatOf(doc) ?? "")}
                    reloadKey={reloadKey}
                    onDocReload={takeNewFile}
                    onNote={work.setActionNote}
                    onOpenDialogRef={onOpenDialogRef}
                  />
                  <ScanSourceSection docId={id} reloadKey={reloadKey} />
                </>
              )}
            </DocumentCard>
          )
        }
      </LoadState>
      {dialog && (
        <Dialog
          {...dialog}
          work={work}
          pagesNode={
            hasPages && (
              <DocumentPagesBlock
                busy={pages.isPreparing}
                note={work.actionNote}
                onAddPages={pages.addPages}
                onEditPages={pages.editPages}
              />
            )
          }
          onClose={closeDialog}
          onSaved={() => {
            // The form is closed first, then the old note goes, and the reload brings the saved
            // fields into the card.
            closeDialog();
            work.setActionNote(null);
            reloadAll();
          }}
        />
      )}
      {pages.wizard}
    </div>
  );
}

type DialogProps = {
  name: DocumentDialog;
  /**
   * The row kept when the dialog was opened, not the live one, which may be null by now.
   */
  doc: DocumentRow;
  work: ReturnType<typeof useDocumentWork>;
  /**
   * Used by the edit form alone; false when the document has no pages to change.
   */
  pagesNode: ReactNode;
  onClose: () => void;
  onSaved: () => void;
};

/**
 * Chooses the window by name. Three names have windows of their own; the rest are questions that
 * lead to work once confirmed.
 */
function Dialog({ name, doc, work, pagesNode, onClose, onSaved }: DialogProps) {
  if (name === "edit") return <DocumentEditModal {...{ doc, pagesNode, onClose, onSaved }} />;
  if (name === "chunks") return <DocumentFragmentsModal documentId={doc.server_id} onClose={onClose} />;
  if (name === "share") {
    return (
      <DocumentShareModal
        serverId={doc.server_id}
        actionBusy={work.busyKind !== null}
        onShareFile={async () => {
          // The window stays open until the sharing is over, and `actionBusy` tells it meanwhile
          // that work is running.
          await work.download("share");
          onClose();
        }}
        onClose={onClose}
      />
    );
  }
  return (
    <DocumentQuestion
      about={name}
      doc={doc}
      onCancel={onClose}
      onConfirm={() => {
        // Closed before the work starts, so progress and the outcome show on the commands and not
        // behind a question. The two named cases have methods of their own; the names left over
        // are the kinds that `process` takes.
        onClose();
        if (name === "delete") work.remove();
        else if (name === "cancelProcessing") work.cancelProcessing();
        else work.process(name);
      }}
    />
  );
}

function DocumentToCome() {
  return (
    <div className="document-to-come">
      <Loading />
    </div>
  );
}

/**
 * A component of its own, so that its hooks run only while the button exists. `isAwaited` is
 * handed on, which lets the caller ask after its waiting whether the user still expects the new
 * dialog.
 */
function AskButton({ onAsk }: { onAsk: (isAwaited: () => boolean) => Promise<void> }) {
  const isAwaited = useIsAwaited();
  const { isBusy, submit } = useSubmit(() => onAsk(isAwaited));
  return (
    <Tip text="Откроется новый диалог — название документа уже будет в поле ввода. Допишите вопрос и отправьте.">
      <Button icon="messageSquare" busy={isBusy} busyLabel="Создаём диалог…" onClick={submit}>
        Спросить о документе
      </Button>
    </Tip>
  );
}
