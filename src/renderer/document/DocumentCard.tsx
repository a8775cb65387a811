/*
 * Lays out one document as a column of blocks beside its commands. It loads and changes nothing
 * itself: the row, status and trace come from the screen, and the sections receive them as props.
 * The description block is left out when there is none, while an absent file name or size shows as
 * a dash. A document without a server id is shown too, just without that id.
 */
import type { ReactNode } from "react";
import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";
import type { DocumentStatus } from "../../domain/utils/documentStage.ts";
import { documentName } from "../documents/documentName.ts";
import { Block } from "../kit/Block.tsx";
import { CommandColumn } from "../kit/CommandColumn.tsx";
import { formatFileSize, formatUtc3Seconds } from "../lib/format.ts";
import { DocumentTags, type OpenTag } from "./DocumentTags.tsx";
import { DocumentTextSection } from "./DocumentTextSection.tsx";
import { FactsLine } from "./FactsLine.tsx";
import { ProcessingBlock } from "./ProcessingBlock.tsx";
import { type OpenConferenceRef, TranscriptSourceSection } from "./TranscriptSourceSection.tsx";
import type { ProcessingTrace } from "./useProcessingTrace.ts";
import "./DocumentCard.css";

type Props = {
  /**
   * The name falls back in steps: `documentName` is asked only if there is a title or a file name,
   * otherwise a fixed "Без названия" stands there.
   */
  doc: DocumentRow;
  tags: { id: number; name: string }[];
  status: DocumentStatus;
  /** The server knows the document, but the AI is still studying it. */
  gavPending: boolean;
  /**
   * Goes to the processing block alone. The screen passes null while the document is being read
   * anew, so an earlier error isn't shown beside the new run.
   */
  graphError: string | null;
  /**
   * Held by the screen, not here, because the screen's polling reloads it as well while it is
   * open.
   */
  trace: ProcessingTrace;
  /** Shows the text at once. */
  autoExpandText: boolean;
  onOpenTag: OpenTag;
  onOpenConferenceRef?: OpenConferenceRef;
  /** What the server keeps of the file: its versions, the scan it was made from. */
  children?: ReactNode;
  /**
   * Comes ready made, so the card needs to know nothing of running work, rights or dialogs.
   */
  commands: ReactNode;
};

/** All that is known of one document, and what can be done with it. */
export function DocumentCard({ doc, tags, children, commands, ...props }: Props) {
  const { status, gavPending, graphError, trace, autoExpandText, onOpenTag, onOpenConferenceRef } = props;
  return (
    <CommandColumn commands={commands}>
      <Block title="Название" quiet>
        <p className="thing-name">
          {doc.title || doc.filename ? documentName(doc) : "Без названия"}{" "}
          {doc.server_id !== null && <span className="note">· ID в группе: {doc.server_id}</span>}
        </p>
      </Block>
      {doc.description && (
        <Block title="Описание" quiet>
          <p className="document-description">{doc.description}</p>
        </Block>
      )}
      <TranscriptSourceSection docId={doc.id} onOpenConferenceRef={onOpenConferenceRef} />
      <Block title="Файл" quiet>
        <FactsLine>
          <span>{doc.filename || "—"}</span>
          <span>Размер: {formatFileSize(doc.filesize) || "—"}</span>
          {doc.server_id !== null && <span>Id в группе: {doc.server_id}</span>}
        </FactsLine>
      </Block>
      <DocumentTextSection doc={doc} autoExpand={autoExpandText} />
      <ProcessingBlock {...{ doc, status, gavPending, graphError, trace }} />
      {children}
      <Block title="Даты" quiet ruled>
        <FactsLine>
          <span>Создан: {formatUtc3Seconds(doc.created_at)}</span>
          <span>Обновлён: {formatUtc3Seconds(doc.updated_at)}</span>
        </FactsLine>
      </Block>
      <DocumentTags tags={tags} onOpenTag={onOpenTag} />
    </CommandColumn>
  );
}
