/*
 * Joins the list of dialogs on the left with either an open chat or the field for a first question
 * on the right. `opened` decides between the two: the list, the hero and the "already open" window
 * set it, and going back or deleting the dialog clears it. Each change of its id is told to the
 * parent and to the desktop side, so that other windows can find the dialog. What must outlive a
 * hidden list, such as the search text and the pinned dialog, is held here and passed down.
 */
import { useEffect, useEffectEvent, useState } from "react";
import type { DialogRow } from "../../domain/utils/chat.ts";
import type { TextSize, Theme } from "../../main-domain/applicationCommands.ts";
import { AddressBar } from "../kit/AddressBar.tsx";
import { AlreadyOpenModal } from "../kit/AlreadyOpenModal.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { SplitPane } from "../kit/SplitPane.tsx";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { findOpenEntity, focusAppWindow, onChatEvent, reportOpenEntity } from "../lib/desktopBridge.ts";
import { groupKey } from "../lib/groupValues.ts";
import type { OpenDocumentRef } from "../nav/OpenDocumentRef.ts";
import { SectionLinks, type SectionLinksProps } from "../nav/SectionLinks.tsx";
import { SettingsModal } from "../settings/SettingsModal.tsx";
import { type ChatOpening, ChatScreen } from "./ChatScreen.tsx";
import { DialogsHero } from "./DialogsHero.tsx";
import { DialogsSide } from "./DialogsSide.tsx";
import "./DialogsScreen.css";
import "./ThinHeader.css";

type Props = SectionLinksProps & {
  group: { short_name: string; display_name?: string | null } | null;
  onBack: () => void;
  onHome: () => void;
  /** These three are read once, when the screen is created. */
  initialDialogId?: number | string | null;
  initialPrefillQuery?: string;
  initialPrefillDraft?: string;
  /** Comes without a dialog for the question that begins one. */
  onShown: (dialogId: number | undefined) => void;
  onOpenDocumentRef: OpenDocumentRef;
  onOpenGraphSearch: () => void;
  theme: Theme;
  onSetTheme: (theme: Theme) => void;
  textSize: TextSize;
  onSetTextSize: (textSize: TextSize) => void;
};

/**
 * All its fields are spread into `ChatScreen`, which is keyed by the id. Another id therefore gets
 * a fresh chat, while picking the same dialog again keeps the chat mounted and only hands it new
 * props, such as a later `clickedAt`.
 */
type ShownDialog = ChatOpening & { id: number };

/**
 * Keeps the dialog that was picked, so that "open here" can still show it, and the window to go to
 * instead.
 */
type OpenElsewhere = { dialog: ShownDialog; windowId: number; title: string | null };

/** By group: the dialog in which the user wrote last. It stands first as long as the window lives. */
const pinnedDialogByGroup = new Map<string, number>();

/** The dialogs of a group on the left, and the one that is open, or the question that begins another. */
export function DialogsScreen({ group, onBack, onHome, openViewTab, ...props }: Props) {
  const groupShort = group?.short_name;
  // Stands in for a missing group in storage keys and in the map of pins. `groupShort` stays
  // undefined then, for those who must know that there is no group.
  const groupName = groupShort ?? "g";
  // Without an initial id the hero comes first, and the prefills are left unused. An id given as
  // text, say "12", becomes the number 12, since it is compared with the numeric ids of the rows
  // by `===`.
  const [opened, setOpened] = useState<ShownDialog | null>(() =>
    props.initialDialogId
      ? {
          id: Number(props.initialDialogId),
          prefillQuery: props.initialPrefillQuery,
          prefillDraft: props.initialPrefillDraft,
        }
      : null,
  );
  const [elsewhere, setElsewhere] = useState<OpenElsewhere | null>(null);
  // The map outlives this component, so coming back to the group finds the pin again.
  const [pinnedId, setPinnedId] = useState(() => pinnedDialogByGroup.get(groupName));
  // Held here because `DialogsSide` is unmounted while the list is hidden, and its own state would
  // be lost.
  const [typed, setTyped] = useState("");
  const [isListHidden, setIsListHidden] = useState(false);
  const [hasSettings, setHasSettings] = useState(false);
  const { attach, menuNode } = useOpenInNewTab();

  useEffect(
    () =>
      onChatEvent((event) => {
        // Leaving full screen shows the list again, even if it had been hidden by hand before.
        if (event.kind === "fullscreen") setIsListHidden(event.payload.on);
      }),
    [],
  );

  const openedId = opened?.id;
  // Gives the effect the newest `onShown` without depending on it. The parent is told on mount and
  // when the id changes, not whenever it passes a new function.
  const tellShown = useEffectEvent(props.onShown);
  useEffect(() => tellShown(openedId), [openedId]);
  // The cleanup withdraws the old report before the next is made: going from dialog 5 to 8 reports
  // "5", then null, then "8". Going back to the hero ends with null.
  useEffect(() => {
    if (openedId === undefined) return;
    reportOpenEntity("dialog", String(openedId));
    return () => reportOpenEntity(null);
  }, [openedId]);

  // The state redraws the list now; the map keeps the pin for the next mount. It is called both
  // for a dialog just created and for a message written in an open one.
  function pin(dialogId: number) {
    setPinnedId(dialogId);
    pinnedDialogByGroup.set(groupName, dialogId);
  }

  /** Asks where to go when another window shows the dialog. */
  async function openOnce({ id }: DialogRow, clickedAt?: number) {
    // For the dialog on view the cursor is to be in its question at once.
    const found = id === openedId ? null : await findOpenEntity("dialog", String(id)).catch(() => null);
    // A failed look-up gives null and so counts as "open nowhere": the dialog then opens here
    // instead of the click being lost. Of several finds the first is offered.
    const other = found?.items[0];
    if (other) setElsewhere({ ...other, dialog: { id, clickedAt } });
    else setOpened({ id, clickedAt });
  }

  // `DialogsSide` calls this before the server has agreed to the deletion, so a refused one still
  // leaves the chat closed and unpinned. Each step compares ids first: deleting dialog 8 while 5
  // is open and pinned changes nothing here.
  function forget({ id }: DialogRow) {
    setOpened((old) => (old?.id === id ? null : old));
    if (pinnedDialogByGroup.get(groupName) === id) pinnedDialogByGroup.delete(groupName);
    setPinnedId((old) => (old === id ? undefined : old));
  }

  // False while the list is visible. Otherwise the same button goes into the header of the chat or
  // above the hero, as the list's own buttons are gone with it.
  const showList = isListHidden && (
    <Button
      tone="ghost"
      icon="panelLeftOpen"
      title="Показать список диалогов"
      onClick={() => setIsListHidden(false)}
    >
      Диалоги
    </Button>
  );

  return (
    <div className="dialogs-screen">
      {!isListHidden && (
        <header className="thin-header dialogs-header">
          <Button data-leads-back tone="ghost" icon="chevronLeft" iconSize={16} onClick={onBack}>
            Главная
          </Button>
          <SectionLinks {...props} openViewTab={openViewTab} />
          <div className="thin-header-end">
            <AddressBar group={groupShort} section="ai" />
            <IconButton icon="search" label="Поиск по группе" onClick={props.onOpenGraphSearch} />
            {openViewTab && (
              <IconButton
                icon="user"
                label="Профиль"
                {...attach(
                  () => openViewTab({ name: "profile" }, { sectionFrom: "dialogs" }),
                  (options) => openViewTab({ name: "profile" }, { sectionFrom: "dialogs", ...options }),
                )}
              />
            )}
          </div>
        </header>
      )}
      <SplitPane
        widthKey={groupKey("dialogs-side-width", groupName)}
        dividerLabel="Изменить ширину списка диалогов"
        dividerTitle="Потяните, чтобы изменить ширину списка. Двойной клик — сброс"
        side={
          !isListHidden && (
            <DialogsSide
              group={group}
              typed={typed}
              onType={setTyped}
              openedId={openedId}
              pinnedId={pinnedId}
              openViewTab={openViewTab}
              onOpen={openOnce}
              onDeleted={forget}
              onOpenSettings={() => setHasSettings(true)}
              onHide={() => setIsListHidden(true)}
            />
          )
        }
      >
        {opened ? (
          <ChatScreen
            key={opened.id}
            {...opened}
            dialogId={opened.id}
            groupShort={groupShort}
            headerLeading={showList}
            onBack={() => setOpened(null)}
            onHome={onHome}
            onOpenDocuments={props.onOpenDocuments}
            openViewTab={openViewTab}
            onOpenDocumentRef={props.onOpenDocumentRef}
            onUserMessage={pin}
          />
        ) : (
          <>
            {showList && <div className="dialogs-restore">{showList}</div>}
            <DialogsHero group={groupName} onOpen={setOpened} onPin={pin} />
          </>
        )}
      </SplitPane>
      {menuNode}
      {hasSettings && (
        <SettingsModal
          theme={props.theme}
          onSetTheme={props.onSetTheme}
          textSize={props.textSize}
          onSetTextSize={props.onSetTextSize}
          activeGroup={groupShort ?? null}
          onClose={() => setHasSettings(false)}
        />
      )}
      {elsewhere && (
        <AlreadyOpenModal
          icon="messageSquare"
          title="Открыто в отдельном окне"
          text={`Этот диалог уже открыт в отдельном окне приложения${
            elsewhere.title ? ` («${elsewhere.title}»)` : ""
          }. Перейдите к нему — или откройте диалог здесь.`}
          onAction={() => {
            // The dialog is not opened here in this case, so whatever this window showed stays.
            focusAppWindow(elsewhere.windowId);
            setElsewhere(null);
          }}
          secondaryLabel="Открыть здесь"
          onSecondary={() => {
            // Opens it in both windows by the user's choice. The kept `clickedAt` makes this the
            // same opening as the first click would have been.
            setOpened(elsewhere.dialog);
            setElsewhere(null);
          }}
          onClose={() => setElsewhere(null)}
        />
      )}
    </div>
  );
}
