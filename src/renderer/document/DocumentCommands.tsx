/*
 * Draws the command buttons of a document and the note on the last action. Opening and saving
 * start at once through `onDownload`; the others, apart from adding pages, only ask for a dialog
 * by name through `onAsk`, and the screen decides what follows. The state of the work comes in as
 * props, so the buttons hold none of their own.
 */
import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";
import { Button } from "../kit/controls/Button.tsx";
import type { IconName } from "../kit/Icon.tsx";
import type { Note } from "../lib/Note.ts";
import type { DocumentAction } from "./useDocumentWork.ts";
import "./DocumentCommands.css";

/** What opens a dialog of its own. */
export type DocumentDialog =
  "share" | "edit" | "chunks" | "delete" | Exclude<DocumentAction, "open" | "save">;

type Props = {
  doc: DocumentRow;
  isAdmin: boolean;
  /**
   * Null when nothing runs. Any other value disables all buttons made by `command` and the one for
   * pages; showing fragments and deleting don't depend on it.
   */
  busyKind: DocumentAction | null;
  isDeleting: boolean;
  /**
   * An error is announced as an alert, anything else as a status.
   */
  actionNote: Note | null;
  onDownload: (mode: "open" | "save") => void;
  onAsk: (dialog: DocumentDialog) => void;
  /** Only for a PDF. */
  pages: { isPreparing: boolean; addPages: () => void } | null;
};

/** Everything that can be done with a document. The server does most of it, so one that is only here can but be deleted. */
export function DocumentCommands({ doc, isAdmin, busyKind, isDeleting, actionNote, ...props }: Props) {
  const { onDownload, onAsk, pages } = props;
  // Fragments and automatic tags are offered only for an indexed document.
  const isIndexed = Boolean(doc.graph_indexed);

  // `action` ties a button to the work it starts. With `busyKind` "save" all these buttons are
  // disabled, but only "Скачать" turns busy and reads "Скачивание…". "reprocess" has no busy
  // label, so its button keeps its own. "Изменить" passes no action, and since undefined never
  // equals null or a kind, it is never shown as busy.
  const command = (icon: IconName, label: string, onClick: () => void, action?: DocumentAction) => (
    <Button
      tone={action === "open" ? "accent" : "ghost"}
      icon={icon}
      iconSize={15}
      disabled={busyKind !== null}
      busy={busyKind === action}
      busyLabel={(action && BUSY_LABELS[action]) ?? label}
      onClick={onClick}
    >
      {label}
    </Button>
  );

  return (
    <>
      {doc.server_id !== null && (
        <>
          {command("externalLink", "Открыть", () => onDownload("open"), "open")}
          {command("download", "Скачать", () => onDownload("save"), "save")}
          {command("share2", "Поделиться…", () => onAsk("share"), "share")}
          {command("squarePen", "Изменить", () => onAsk("edit"))}
          {pages && (
            <Button
              tone="ghost"
              icon="plus"
              iconSize={15}
              disabled={busyKind !== null}
              busy={pages.isPreparing}
              busyLabel="Готовим страницы…"
              onClick={pages.addPages}
            >
              Добавить страницы…
            </Button>
          )}
          {isIndexed && (
            <Button tone="ghost" icon="layers" iconSize={15} onClick={() => onAsk("chunks")}>
              Показать фрагменты ({doc.graph_chunk_count ?? "?"})
            </Button>
          )}
          <hr />
          {command("refreshCw", "Полная переобработка", () => onAsk("reprocess"), "reprocess")}
          {command("rotateCw", "Быстрая переобработка", () => onAsk("fastReprocess"), "fastReprocess")}
          {isAdmin &&
            command("square", "Остановить обработку", () => onAsk("cancelProcessing"), "cancelProcessing")}
          {isIndexed && command("tag", "Авто-теги (AI)", () => onAsk("autoTag"), "autoTag")}
          <hr />
        </>
      )}
      <Button
        tone="ghost-danger"
        icon="trash2"
        iconSize={15}
        busy={isDeleting}
        busyLabel="Удаляем…"
        onClick={() => onAsk("delete")}
      >
        Удалить документ
      </Button>
      {actionNote && (
        <p
          className={actionNote.isError ? "document-note failed" : "document-note"}
          role={actionNote.isError ? "alert" : "status"}
        >
          {actionNote.text}
        </p>
      )}
    </>
  );
}

/**
 * Actions missing here keep their usual label while they run. The component reads this only when
 * it renders, so it may stand below it.
 */
const BUSY_LABELS: Partial<Record<DocumentAction, string>> = {
  open: "Открытие…",
  save: "Скачивание…",
  cancelProcessing: "Останавливаем…",
};
