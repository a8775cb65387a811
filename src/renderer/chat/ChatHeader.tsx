/*
 * Draws the bar above a dialog: address, navigation, sharing, printing, reading aloud and
 * stopping. It keeps no dialog state and hands presses to the parent's callbacks, apart from
 * printing, which calls the browser directly, and the fullscreen button, which gets no props. Some
 * buttons depend on what is there: documents on a callback, printing on messages, reading aloud on
 * speech support.
 */
import type { ReactNode, RefObject } from "react";
import { AddressBar } from "../kit/AddressBar.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { GroupsHomeButton } from "../nav/GroupsHomeButton.tsx";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import { HEARS_SPEECH } from "../voice/hearsSpeech.ts";
import { FullscreenToggleButton } from "./FullscreenToggleButton.tsx";
import "./ThinHeader.css";

type Props = {
  /** Comes first. */
  leading?: ReactNode;
  group: string | undefined;
  /**
   * The server's id, not the local one. It may be missing and goes to the address bar as it is.
   */
  dialogServerId: number | null | undefined;
  hasMessages: boolean;
  /**
   * Takes the reload button away, so the history isn't reread in the middle of an answer, and
   * makes the stop button visible and usable.
   */
  isStreaming: boolean;
  readsAloud: boolean;
  onBack: () => void;
  onHome: () => void;
  /**
   * Without it the documents button is left out.
   */
  onOpenDocuments?: () => void;
  /**
   * Without it the documents button gets only its plain action and no way to open a tab.
   */
  openViewTab?: OpenViewTab;
  onReload: () => void;
  onShare: () => void;
  onOpenFragments: () => void;
  onToggleReading: () => void;
  onStop: () => void;
  /**
   * Filled only while an answer streams: React sets it back to null when the button no longer gets
   * the ref. ChatScreen relies on that to decide whether Tab should jump to the button.
   */
  stopRef: RefObject<HTMLButtonElement | null>;
};

/** What can be done with a dialog as a whole. */
export function ChatHeader(props: Props) {
  const { openViewTab, onOpenDocuments, isStreaming, readsAloud } = props;
  const { attach, menuNode } = useOpenInNewTab();
  return (
    <header className="thin-header chat-header">
      {props.leading}
      <AddressBar group={props.group} section="ai" id={props.dialogServerId} />
      <div className="thin-header-end">
        <Button tone="ghost" icon="squarePen" onClick={props.onBack}>
          Новый диалог
        </Button>
        <GroupsHomeButton onHome={props.onHome} />
        {onOpenDocuments && (
          <IconButton
            icon="fileText"
            label="Документы"
            title="Перейти к списку документов группы"
            {...attach(
              onOpenDocuments,
              openViewTab &&
                ((options) => openViewTab({ name: "documents" }, { title: "Документы", ...options })),
            )}
          />
        )}
        {!isStreaming && (
          <IconButton
            icon="refreshCw"
            label="Обновить историю"
            title="Перечитать историю диалога"
            onClick={props.onReload}
          />
        )}
        <IconButton icon="share2" label="Поделиться диалогом" onClick={props.onShare} />
        <IconButton icon="layers" label="Фрагменты диалога" onClick={props.onOpenFragments} />
        <FullscreenToggleButton />
        {props.hasMessages && (
          <IconButton
            icon="printer"
            label="Печать диалога"
            title="Распечатать диалог или сохранить в PDF"
            onClick={() => window.print()}
          />
        )}
        {HEARS_SPEECH && (
          <IconButton
            icon={readsAloud ? "volume2" : "volumeX"}
            label="Авто-озвучка ответов"
            title={readsAloud ? "Авто-озвучка включена" : "Авто-озвучка выключена"}
            aria-pressed={readsAloud}
            onClick={props.onToggleReading}
          />
        )}
        <Button
          ref={isStreaming ? props.stopRef : undefined}
          // Its place stays empty: whoever presses as the answer ends would hit the button that moved there.
          style={isStreaming ? undefined : { visibility: "hidden" }}
          // A button that is merely hidden would keep the focus from going back to the field.
          disabled={!isStreaming}
          tone="danger"
          small
          icon="square"
          iconSize={12}
          onClick={props.onStop}
        >
          Стоп
        </Button>
      </div>
      {menuNode}
    </header>
  );
}
