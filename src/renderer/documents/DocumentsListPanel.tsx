/*
 * Draws a list of documents on the shared `Rows` component, handing it callbacks for opening a
 * row, drawing its body and drawing its end. It holds no list state: rows, selection and progress
 * come in as props, and what the user does goes back through the handlers in `Ways`. Those
 * handlers are read from `ways.current` at the moment of a click, so a new handler does not give
 * `Rows` new callbacks. The callbacks change with the data they draw from, such as the processing
 * snapshot or the id being opened.
 */
import { type ComponentProps, type ReactNode, useCallback } from "react";
import type { ListedDocument } from "../../domain/repositories/DocumentRepository.ts";
import { type DocumentProcessingSnapshot, documentStageFromList } from "../../domain/utils/documentStage.ts";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Thread } from "../kit/controls/ProgressBar.tsx";
import { useLatest } from "../kit/hooks/useLatest.ts";
import { RowCommands } from "../kit/rows/RowCommands.tsx";
import { Rows } from "../kit/rows/Rows.tsx";
import type { RowSelection } from "../kit/rows/useRowEvents.ts";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { formatUtc3DateTime } from "../lib/format.ts";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import { DocumentListRow } from "./DocumentListRow.tsx";
import { documentName } from "./documentName.ts";
import "./DocumentsListPanel.css";

/**
 * Kept apart from the other props because these are called from events and never affect what is
 * drawn.
 */
type Ways = {
  /** Gets the local id. */
  onOpenDocument: (id: number) => void;
  openViewTab: OpenViewTab;
  onOpenFile: (document: ListedDocument) => void;
  onStopRow: (document: ListedDocument) => void;
  onDelete: (document: ListedDocument) => void;
};

/**
 * `rows`, `query` and `onShow` take their types from `Rows` itself, since they are handed on to it
 * untouched.
 */
type Props = Ways &
  Pick<ComponentProps<typeof Rows<ListedDocument>>, "rows" | "query" | "onShow"> & {
    processing: DocumentProcessingSnapshot | undefined;
    /**
     * `labelOf` is left out because the panel adds its own before passing the selection on.
     */
    selection: Omit<RowSelection<ListedDocument>, "labelOf">;
    /** Stands over the rows. */
    head: ReactNode;
    /** By local id: those that are being deleted. */
    leaving: ReadonlySet<number>;
    /** The server's id of the document whose file is being opened. */
    openingId: number | null;
    /** Not everybody may stop the server's work. */
    canStop: boolean;
    /** Something is being done with many documents. */
    massBusy: boolean;
  };

const ROW_HEIGHT = { wide: 36, compact: 52 };

/**
 * The screen gives this same function to its selection, so selected keys and row keys agree. It is
 * the local id, as `server_id` can be null.
 */
export const keyOfDocument = ({ id }: ListedDocument) => id;
const labelOf = (document: ListedDocument) => `Выбрать ${documentName(document)}`;

/** The documents of the group, one below the other. A click opens one; its commands stand where its date is. */
export function DocumentsListPanel(props: Props) {
  const { processing, selection, leaving, openingId, canStop, massBusy } = props;
  const { attach, menuNode } = useOpenInNewTab();
  const ways = useLatest<Ways>(props);

  // `attach` gets two ways to open the document: in place, or in a tab of its own with the options
  // it supplies.
  const opener = useCallback(
    (document: ListedDocument) =>
      attach(
        () => ways.current.onOpenDocument(document.id),
        (options) => {
          const title = documentName(document);
          // `options` is spread last, so a title in it would win over the document's name.
          ways.current.openViewTab({ name: "document", documentId: document.id }, { title, ...options });
        },
      ),
    [attach, ways],
  );
  const drawRow = useCallback(
    (document: ListedDocument) => (
      <DocumentListRow document={document} stage={documentStageFromList(document, processing)} />
    ),
    [processing],
  );
  const drawEnd = useCallback(
    (document: ListedDocument) => {
      const name = documentName(document);
      // The null check matters: without it, a document whose `server_id` is null would look as if
      // it were being opened whenever nothing is.
      const isOpening = openingId !== null && openingId === document.server_id;
      // Worked out by the same function and snapshot as the stage in `drawRow`, so the stop button
      // and the thread agree with what the row says.
      const isProcessed = documentStageFromList(document, processing).stage === "processing";
      return (
        <>
          <RowCommands note={formatUtc3DateTime(document.updated_at)}>
            <IconButton
              icon="externalLink"
              label={`Открыть документ ${name}`}
              title={isOpening ? "Открываем…" : "Открыть документ"}
              busy={isOpening}
              disabled={document.server_id === null || openingId !== null}
              onClick={() => ways.current.onOpenFile(document)}
            />
            {isProcessed && canStop && (
              <IconButton
                icon="square"
                size={13}
                label={`Остановить обработку ${name}`}
                title="Остановить обработку"
                disabled={massBusy}
                onClick={() => ways.current.onStopRow(document)}
              />
            )}
            <IconButton
              icon="trash2"
              label={`Удалить документ ${name}`}
              title="Удалить документ"
              onClick={() => ways.current.onDelete(document)}
            />
          </RowCommands>
          {isProcessed && <Thread tone="warning" label="Обработка документа" value={null} />}
        </>
      );
    },
    [processing, openingId, canStop, massBusy, ways],
  );
  // Depends on the identity of `leaving`: a set changed in place would not give `Rows` a new
  // callback.
  const classOf = useCallback(
    ({ id }: ListedDocument) => (leaving.has(id) ? "leaving" : undefined),
    [leaving],
  );

  return (
    <>
      <Rows
        className="documents"
        label="Документы"
        rows={props.rows}
        query={props.query}
        onShow={props.onShow}
        head={props.head}
        keyOf={keyOfDocument}
        rowHeight={ROW_HEIGHT}
        selection={{ ...selection, labelOf }}
        classOf={classOf}
        opener={opener}
        end={drawEnd}
      >
        {drawRow}
      </Rows>
      {menuNode}
    </>
  );
}
