import { useContext, useEffect, useEffectEvent, useState } from "react";
import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";
import { documentFormatOf } from "../../domain/utils/documentFormat.ts";
import { documentStatusFromRow } from "../../domain/utils/documentStage.ts";
import { parsePushPayload } from "../../domain/utils/parsePushPayload.ts";
import { Button } from "../kit/controls/Button.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { TabShown } from "../kit/TabShown.ts";
import { Tip } from "../kit/Tip.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain, onPushEvent } from "../lib/desktopBridge.ts";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionNavBar, type SectionWays } from "../nav/SectionNavBar.tsx";
import { useReportOpenEntity, useReportTabTitle } from "../tabs/TabReport.tsx";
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
import { useDocumentActions } from "./useDocumentActions.ts";
import { useProcessingTrace } from "./useProcessingTrace.ts";
import "./DocumentDetailScreen.css";

type Props = SectionWays & {
  documentId: number | string | null | undefined;
  activeGroup: string | null;
  autoExpandText: boolean;
  onBack: () => void;
  onOpenTagDocuments: OpenTag;
  // Left out while the parts of the application that they lead to are not there.
  onOpenDialogRef?: OpenDialogRef;
  onOpenConferenceRef?: OpenConferenceRef;
  onAskDocNewDialog?: (doc: DocumentRow) => Promise<void>;
};

const POLL_MS = 15_000;

const readActiveUser = () => callDomain("group.activeUser");

/** One document of the group. The tab host makes a new screen for each. */
export function DocumentDetailScreen({ documentId, activeGroup, autoExpandText, onBack, ...props }: Props) {
  const { onOpenTagDocuments, onOpenDialogRef, onOpenConferenceRef, onAskDocNewDialog, ...ways } = props;
  const id = Number(documentId);
  const { doc, tags, graphError, gavPending, answer, error, reload } = useDocument(id);
  const serverId = doc?.server_id ?? null;
  const trace = useProcessingTrace(id);
  const actions = useDocumentActions(doc, reload);
  const isAdmin = useLiveData(readActiveUser).data?.isAdmin ?? false;
  /** Counts up whenever the file may have changed. */
  const [reloadKey, setReloadKey] = useState(0);
  // With the row as it was then: what is typed must outlive a document that somebody else deletes.
  const [dialog, setDialog] = useState<{ name: DocumentDialog; doc: DocumentRow } | null>(null);
  const closeDialog = () => setDialog(null);

  const isShown = useContext(TabShown);
  const [isDeleted, setIsDeleted] = useState(false);
  const deletion = useSubmit(async () => {
    await callDomain("docs.delete", { id });
    setIsDeleted(true);
  });
  const goBack = useEffectEvent(onBack);
  useEffect(() => {
    // The way back is that of the tab on view, which may be another one by now.
    if (isDeleted && isShown) goBack();
  }, [isDeleted, isShown]);

  const reportTitle = useReportTabTitle();
  const title = doc?.title || doc?.filename || null;
  useEffect(() => {
    reportTitle(title);
    return () => reportTitle(null);
  }, [reportTitle, title]);

  const reportEntity = useReportOpenEntity();
  useEffect(() => {
    if (serverId === null) return;
    reportEntity("document", serverId);
    return () => reportEntity(null, null);
  }, [reportEntity, serverId]);

  function reloadAll() {
    reload();
    setReloadKey((key) => key + 1);
  }

  const rowStatus = documentStatusFromRow(doc);
  const status = rowStatus === "processing" && actions.isStopped ? "stopped" : rowStatus;
  const isInWork = status === "processing" || gavPending;
  const poll = useEffectEvent(() => {
    reloadAll();
    if (trace.isOpen) trace.reload();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the time counts from the last answer
  useEffect(() => {
    if (!isInWork) return;
    const timer = setInterval(poll, POLL_MS);
    return () => clearInterval(timer);
  }, [isInWork, answer]);

  const takePush = useEffectEvent((body: unknown) => {
    const push = parsePushPayload(body);
    if (push?.category !== "documents") return;
    const isOtherGroup = push.group && activeGroup && push.group !== activeGroup;
    const isOtherDocument = push.documentId !== null && Number(push.documentId) !== serverId;
    if (!isOtherGroup && !isOtherDocument) reloadAll();
  });
  useEffect(() => {
    if (serverId === null) return;
    return onPushEvent(({ kind, body }) => {
      if (kind === "message") takePush(body);
    });
  }, [serverId]);

  const failure = deletion.error ?? actions.error ?? error;
  return (
    <div className="screen document-screen">
      <ScreenHeader
        title="Документ"
        backLabel="Документы"
        onBack={onBack}
        actions={
          doc && serverId !== null && onAskDocNewDialog && <AskButton onAsk={() => onAskDocNewDialog(doc)} />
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
      {failure && (
        <div className="document-failure">
          <Notice tone="danger">{failure}</Notice>
        </div>
      )}
      {doc === undefined && !error && (
        <div className="document-to-come">
          <Loading />
        </div>
      )}
      {doc === null && <EmptyState icon="file">Документ не найден</EmptyState>}
      {doc && (
        <DocumentCard
          {...{ doc, tags, status, gavPending, graphError, trace, autoExpandText, onOpenConferenceRef }}
          onOpenTag={onOpenTagDocuments}
          commands={
            <DocumentCommands
              doc={doc}
              isAdmin={isAdmin}
              running={actions.running}
              isDeleting={deletion.isBusy}
              note={actions.note}
              onDownload={actions.download}
              onAsk={(name) => setDialog({ name, doc })}
            />
          }
        >
          {serverId !== null && (
            <DocumentVersionsPanel
              docId={id}
              serverId={serverId}
              filename={doc.filename}
              canOpenText={["txt", "md"].includes(documentFormatOf(doc) ?? "")}
              reloadKey={reloadKey}
              onDocReload={reload}
              onNote={actions.setNote}
              onOpenDialogRef={onOpenDialogRef}
            />
          )}
        </DocumentCard>
      )}
      {dialog && (
        <Dialog
          {...dialog}
          actions={actions}
          onClose={closeDialog}
          onSaved={() => {
            closeDialog();
            reloadAll();
          }}
          onDelete={deletion.submit}
        />
      )}
    </div>
  );
}

type DialogProps = {
  name: DocumentDialog;
  doc: DocumentRow;
  actions: ReturnType<typeof useDocumentActions>;
  onClose: () => void;
  onSaved: () => void;
  onDelete: () => void;
};

function Dialog({ name, doc, actions, onClose, onSaved, onDelete }: DialogProps) {
  if (name === "edit") return <DocumentEditModal doc={doc} onClose={onClose} onSaved={onSaved} />;
  if (name === "chunks") return <DocumentFragmentsModal documentId={doc.server_id} onClose={onClose} />;
  if (name === "share") {
    return (
      <DocumentShareModal
        serverId={doc.server_id}
        actionBusy={actions.running !== null}
        onShareFile={async () => {
          await actions.download("share");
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
        onClose();
        if (name === "delete") onDelete();
        else if (name === "cancelProcessing") actions.cancelProcessing();
        else actions.process(name);
      }}
    />
  );
}

function AskButton({ onAsk }: { onAsk: () => Promise<void> }) {
  const { isBusy, submit } = useSubmit(onAsk);
  return (
    <Tip text="Откроется новый диалог — название документа уже будет в поле ввода. Допишите вопрос и отправьте.">
      <Button icon="messageSquare" busy={isBusy} busyLabel="Создаём диалог…" onClick={submit}>
        Спросить о документе
      </Button>
    </Tip>
  );
}
