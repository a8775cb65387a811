/*
 * Draws the version history with its load states, a refresh button and the commands of each row.
 * Apart from refreshing it starts no work: clicks go up through callbacks, and `running` and
 * `diffFrom` come back down to disable commands, show the busy one and mark the picked row.
 * `Versions` keeps which row takes part in the Tab order. `walkThroughRows` moves the focus
 * between rows by key, and the focus event of the row reached then moves the tab stop there.
 */
import { type KeyboardEvent, useState } from "react";
import type { DocumentVersion } from "../../domain/services/client/versions.ts";
import { Block } from "../kit/Block.tsx";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { LoadState } from "../kit/LoadState.tsx";
import type { LiveData } from "../kit/useLiveData.ts";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { formatFileSize, formatUtc3Seconds } from "../lib/format.ts";
import type { OpenDialogRef } from "./DocumentVersionsPanel.tsx";
import { versionActorLabel, versionReasonLabel, versionUndoHint } from "./versionTexts.ts";
import "./VersionHistoryList.css";

/**
 * `open` and `save` are reported by callbacks of their own, while `restore` and `delete` share
 * `onAsk`, because they need a confirmation first.
 */
export type VersionAction = "open" | "save" | "restore" | "delete";

type Props = LiveData<DocumentVersion[]> & {
  /** The name of the document's file. */
  filename: string | null;
  /** One at a time, whatever the version. */
  running: { version: number; action: VersionAction } | null;
  /** The version that was chosen first for a comparison. */
  diffFrom: number | null;
  /**
   * Changes only the tooltip of the open command here; what opening does is up to `onOpen`.
   */
  canOpenText: boolean;
  onCompare: (version: number) => void;
  onOpen: (version: number) => void;
  onDownload: (version: number) => void;
  /**
   * Reports the wish only. The row stays as it is until the parent passes new data.
   */
  onAsk: (version: number, action: "restore" | "delete") => void;
  onOpenDialogRef?: OpenDialogRef;
};

export function VersionHistoryList(props: Props) {
  const { data, error, reload, diffFrom } = props;
  const refresh = useSubmit(reload);
  return (
    <Block
      title="История версий"
      beside={
        diffFrom !== null && <span className="version-pick-hint">Для сравнения выберите вторую версию</span>
      }
      commands={
        <Button
          tone="ghost"
          small
          icon="refreshCw"
          iconSize={13}
          busy={refresh.isBusy}
          busyLabel="Обновить"
          onClick={refresh.submit}
        >
          Обновить
        </Button>
      }
    >
      <LoadState
        {...{ data, error, reload }}
        inline
        loading={<Loading rowHeight={52} />}
        empty={<p className="note">У документа пока нет истории версий.</p>}
      >
        {(versions) => <Versions {...props} versions={versions} />}
      </LoadState>
    </Block>
  );
}

function Versions({ versions, ...props }: Props & { versions: DocumentVersion[] }) {
  const { diffFrom } = props;
  const [active, setActive] = useState<number | null>(null);
  // May be undefined, and then no row counts as the same as the current one. The check below also
  // asks for a hash that is not empty, else two versions without hashes would pass for equal.
  const current = versions.find(({ is_current }) => is_current);
  // Tab stops at one version only, else a long history would lie between the text and the commands.
  const isKnown = versions.some(({ file_version }) => file_version === active);
  // The row focused last keeps the stop while it is in the list. After its deletion the first row
  // takes over; otherwise all rows would have -1 and Tab would pass the list by.
  const stop = isKnown ? active : versions[0]?.file_version;

  return (
    <ul
      className={diffFrom === null ? "versions" : "versions picking"}
      aria-label="Версии"
      onKeyDown={walkThroughRows}
    >
      {versions.map((version) => (
        <Version
          key={version.file_version}
          {...props}
          version={version}
          isSameAsCurrent={
            !version.is_current &&
            Boolean(version.content_hash) &&
            version.content_hash === current?.content_hash
          }
          tabIndex={version.file_version === stop ? 0 : -1}
          onFocus={() => setActive(version.file_version)}
        />
      ))}
    </ul>
  );
}

/** To the first command of the row above or below, and to the ends. */
function walkThroughRows(event: KeyboardEvent<HTMLElement>) {
  // The rows are the direct children of the list, while the key event comes from a button deep
  // inside one of them, hence the search with `contains`.
  const rows = [...event.currentTarget.children];
  const index = rows.findIndex((row) => row.contains(event.target as Element));
  // With four rows and the focus in the last, ArrowUp gives 2, ArrowDown 4, Home 0 and End 3. Any
  // other key gives undefined and is left to the browser.
  const next = { ArrowUp: index - 1, ArrowDown: index + 1, Home: 0, End: rows.length - 1 }[event.key];
  // An index past either end, such as -1 or 4 of four rows, finds no row, so the focus stays
  // instead of wrapping round. Disabled buttons cannot take the focus, so the first enabled one is
  // sought.
  const command = next === undefined ? null : rows[next]?.querySelector<HTMLElement>("button:enabled");
  if (!command) return;
  // Only now that there is a target is the browser's own scrolling by these keys held back.
  event.preventDefault();
  command.focus();
}

/**
 * The load state is the list's concern; a row gets the callbacks, the shared state and its own
 * version.
 */
type VersionProps = Omit<Props, keyof LiveData<unknown>> & {
  version: DocumentVersion;
  isSameAsCurrent: boolean;
  tabIndex: number;
  onFocus: () => void;
};

function Version({ version, isSameAsCurrent, tabIndex, onFocus, ...props }: VersionProps) {
  const { filename, running, diffFrom, canOpenText, onCompare, onOpen, onDownload, onAsk, onOpenDialogRef } =
    props;
  const { file_version: number, is_current: isCurrent, dialog_id: dialogId } = version;
  const { attach, menuNode } = useOpenInNewTab();
  // May be empty, and the row then has no hint line. `isUndoable` decides only how the hint looks.
  const hint = versionUndoHint(version);
  // Empty facts are filtered out before joining, so no separator is left standing alone.
  const facts = [
    formatUtc3Seconds(version.created),
    versionActorLabel(version),
    formatFileSize(version.filesize),
  ];

  // Props shared by the row's commands. With `running` at version 3 and `save`, the buttons of all
  // rows are disabled, but only the save button of row 3 is busy. Without an `action` there is no
  // `busy` at all. Props written after the spread override these, as the dialog button does to
  // stay enabled.
  const command = (action?: VersionAction) => ({
    tone: "ghost" as const,
    small: true,
    tabIndex,
    disabled: running !== null,
    ...(action && { busy: running?.version === number && running.action === action }),
  });
  // `options` come after the title, so the caller decides on `activate`: the plain click passes
  // true, and `attach` supplies its own value for the other way.
  const openDialog = (options: { activate: boolean }) =>
    dialogId !== null &&
    onOpenDialogRef?.(dialogId, { title: `Правка документа (версия ${number})`, ...options });

  return (
    <li className={diffFrom === number ? "version picked" : "version"} onFocus={onFocus}>
      <span className="version-number">v{number}</span>
      <div>
        <p className="version-reason">
          <b>{versionReasonLabel(version, filename)}</b>
          {isCurrent && <Badge tone="success">текущая</Badge>}
        </p>
        <p className="note tabular">{facts.filter(Boolean).join(" · ")}</p>
        {hint && <p className={hint.isUndoable ? "version-hint" : "note"}>{hint.text}</p>}
        {isSameAsCurrent && (
          <p className="note">Совпадает по содержанию с текущей версией — удалить нельзя</p>
        )}
      </div>
      <span className="version-commands">
        <Button {...command()} aria-pressed={diffFrom === number} onClick={() => onCompare(number)}>
          Сравнить
        </Button>
        <Button
          {...command("open")}
          busyLabel="Открыть"
          title={canOpenText ? "Показать текст этой версии" : "Открыть файл этой версии"}
          onClick={() => onOpen(number)}
        >
          Открыть
        </Button>
        {onOpenDialogRef && dialogId !== null && (
          <Button
            {...command()}
            disabled={false}
            icon="messageSquare"
            iconSize={13}
            title="Открыть диалог, в котором появилась эта версия"
            {...attach(() => openDialog({ activate: true }), openDialog)}
          >
            В Диалог
          </Button>
        )}
        <Button {...command("save")} busyLabel="Скачать версию" onClick={() => onDownload(number)}>
          Скачать версию
        </Button>
        <Button
          {...command("restore")}
          busyLabel="Вернуться к этой версии"
          disabled={isCurrent || running !== null}
          onClick={() => onAsk(number, "restore")}
        >
          Вернуться к этой версии
        </Button>
        {!isCurrent && (
          <IconButton
            icon="trash2"
            size={14}
            label={`Удалить версию ${number}`}
            title={
              isSameAsCurrent
                ? "Совпадает по содержанию с текущей — удалить нельзя"
                : "Удалить версию из истории"
            }
            tabIndex={tabIndex}
            disabled={isSameAsCurrent || running !== null}
            onClick={() => onAsk(number, "delete")}
          />
        )}
      </span>
      {menuNode}
    </li>
  );
}
