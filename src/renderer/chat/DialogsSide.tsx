/*
 * Shows the dialogs of a group with a search, a filter by owner and a refresh, and carries out
 * changes of access and deletions. The settled search text and the filter go to `useDialogList`,
 * whose rows are filtered, led by the pinned one and drawn by `DialogsList`. Opening, hiding and
 * the search text belong to the parent; the filter, the access menu and its error live here.
 * Deleting and publishing first pass through a question. The reason for a refused deletion is kept
 * outside the component, by group, so that it can still be told after a remount.
 */
import { type MouseEvent, type ReactNode, useState } from "react";
import { DIALOG_ACCESS_LEVELS, type DialogAccess, type DialogRow } from "../../domain/utils/chat.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { ContextMenu } from "../kit/ContextMenu.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { createLateNote } from "../kit/hooks/createLateNote.ts";
import { useNewestError } from "../kit/hooks/useNewestError.ts";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { menuPoint } from "../kit/menuPoint.ts";
import { NothingStored } from "../kit/NothingStored.tsx";
import { RefreshLine } from "../kit/RefreshLine.tsx";
import { Said } from "../kit/Said.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { readLocalValue, writeLocalValue } from "../lib/localStore.ts";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import { useUserId } from "../profile/useUserId.ts";
import { createDraftPlace } from "./chatDraft.ts";
import { DialogsList, titleOfDialog } from "./DialogsList.tsx";
import { ACCESS_WORDS } from "./dialogAccess.ts";
import { dialogOwnership } from "./dialogOwnership.ts";
import { useDialogList } from "./useDialogList.ts";

type Props = {
  group: { short_name: string; display_name?: string | null } | null;
  /** What is typed into the search; it outlives the list while that is hidden. */
  typed: string;
  onType: (text: string) => void;
  openedId: number | undefined;
  /** Stands first while nothing is searched for. */
  pinnedId: number | undefined;
  openViewTab?: OpenViewTab;
  /** `clickedAt` is when the pointer has picked a dialog in which the user can write. */
  onOpen: (dialog: DialogRow, clickedAt?: number) => void;
  onDeleted: (dialog: DialogRow) => void;
  onOpenSettings: () => void;
  onHide: () => void;
};

const OWN_FILTERS = [
  { value: "all", label: "Все" },
  { value: "mine", label: "Мои" },
  { value: "others", label: "Чужие" },
] as const;

/**
 * Derived from the list above, so a new segment widens the type by itself; `fits` must then learn
 * what it means.
 */
type OwnFilter = (typeof OWN_FILTERS)[number]["value"];

/**
 * Holds no group name: one choice of filter serves all groups.
 */
const FILTER_KEY = "dialogs-own-filter";

/**
 * A stored value that is missing or not among the segments gives "mine".
 */
const readFilter = () =>
  OWN_FILTERS.find(({ value }) => value === readLocalValue(FILTER_KEY))?.value ?? "mine";

/** Why a dialog was not deleted. */
const refusal = createLateNote();

/** The list of dialogs, with what finds one, and what can be done with each. */
export function DialogsSide({ group, typed, openedId, pinnedId, openViewTab, ...props }: Props) {
  // The list is asked for the settled, trimmed text, while the field shows `typed` at once.
  const search = useSettled(typed.trim());
  const [filter, setFilter] = useState<OwnFilter>(readFilter);
  const userId = useUserId("dialogs-updated");
  const isWanted = (dialog: DialogRow) => fits(dialogOwnership(dialog, userId), filter);
  const { data: dialogs, server, ...list } = useDialogList(search, isWanted);
  // Holds the row as it was when the menu was opened, and the point to draw it at. The tick in the
  // menu and the test for "public" go by this row.
  const [menu, setMenu] = useState<{ dialog: DialogRow; x: number; y: number } | null>(null);
  const [accessError, setAccessError] = useState<string | null>(null);
  const { ask, question } = useQuestion();
  const shortName = group?.short_name ?? null;
  const refused = refusal.useNote(shortName);

  // The last error goes before the new try. A failure ends as text under the list and is not
  // thrown on, so neither the menu nor the question has to handle it.
  async function changeAccess(dialog: DialogRow, level: DialogAccess) {
    setAccessError(null);
    await list.changeAccess(dialog.id, level).catch((error) => setAccessError(errorMessage(error)));
  }

  /** Its choice stands next to the one for the fewest readers. */
  function askToPublish(dialog: DialogRow) {
    ask({
      title: "Показать диалог всему интернету?",
      text: `«${titleOfDialog(dialog)}» сможет прочитать кто угодно, даже без входа в группу.`,
      confirmLabel: "Показать всем",
      tone: "accent",
      isFinal: true,
      act: () => changeAccess(dialog, "public"),
    });
  }

  const askToDelete = (dialog: DialogRow) =>
    ask({
      title: "Удалить диалог?",
      text: `«${titleOfDialog(dialog)}» будет удалён безвозвратно.`,
      // The order matters. The chat is closed and unpinned first, so that nobody writes in a
      // dialog about to vanish; then an older refusal is cleared, and only then is the server
      // asked. Drafts are dropped after its consent, so a refused deletion leaves them in place.
      act: async () => {
        props.onDeleted(dialog);
        refusal.set(shortName, null);
        try {
          await callDomain("chat.deleteDialog", { dialogId: dialog.id });
          // Else what was begun there would count as unsent for ever.
          const place = createDraftPlace(shortName ?? "", `d${dialog.id}`);
          // `() => true` takes the draft whatever its text, unlike the hero, which takes its own
          // only if it still equals the sent question. Nothing waits for the two calls.
          void place.takeLeft("chat-draft", () => true);
          void place.takeLeft("edit-draft", () => true);
        } catch (error) {
          // The dialog is back in it. Read after the refusal was told, the list would take the reason away again.
          await list.reload();
          // The server may take its time, and by then nobody knows what was refused.
          refusal.set(shortName, `«${titleOfDialog(dialog)}» не удалён: ${errorMessage(error)}`);
        }
      },
    });

  const name = group?.display_name;
  // Three sources share one line for errors: a refused deletion, a failed change of access and the
  // list itself.
  const error = useNewestError([refused, accessError, list.error], dialogs);
  // Tells an empty store from an empty search. No rows and nothing typed leads to `NothingStored`;
  // no rows with "abc" typed says that nothing was found. While `dialogs` is undefined this is
  // false, and placeholder rows are shown unless there is an error.
  const isEmpty = !typed && dialogs?.length === 0;
  return (
    <aside className="dialogs-side" aria-label="Диалоги">
      <div className="dialogs-bar">
        <h2 className="ellipsis">
          {shortName && name && name !== shortName ? (
            <>
              {name} <span className="note">{shortName}</span>
            </>
          ) : (
            (shortName ?? "Диалоги")
          )}
        </h2>
        <IconButton icon="settings" label="Настройки" onClick={props.onOpenSettings} />
        <IconButton icon="panelLeftClose" label="Скрыть список диалогов" onClick={props.onHide} />
      </div>
      <div className="dialogs-bar">
        <SearchField ofList placeholder="Поиск по диалогам" value={typed} onChange={props.onType} />
        <IconButton
          icon="refreshCw"
          label="Обновить список"
          title="Обновить список с сервера"
          onClick={() => server.refresh({ userRefresh: true })}
        />
      </div>
      <Segments
        label="Какие чаты показывать"
        options={OWN_FILTERS}
        value={filter}
        onChange={(next) => {
          // The choice is also stored, and `readFilter` starts from it at the next mount.
          setFilter(next);
          writeLocalValue(FILTER_KEY, next);
        }}
      />
      <div className="dialogs-state">
        <RefreshLine {...server} isEmpty={isEmpty || !dialogs} />
      </div>
      {dialogs?.length ? (
        <DialogsList
          dialogs={pinFirst(dialogs.filter(isWanted), typed ? undefined : pinnedId)}
          query={`${search} ${filter}`}
          userId={userId}
          openId={openedId}
          menuId={menu?.dialog.id}
          onOpen={(dialog: DialogRow, { detail, timeStamp }: MouseEvent) => {
            // `detail` counts the clicks of a pointer and is 0 when the row is activated from the
            // keyboard. A mouse click on one's own dialog, or on one whose owner is not known,
            // passes its time on; the Enter key or someone else's dialog passes undefined.
            const leadsOn = detail > 0 && dialogOwnership(dialog, userId) !== false;
            props.onOpen(dialog, leadsOn ? timeStamp : undefined);
          }}
          openViewTab={openViewTab}
          onChangeAccess={(dialog: DialogRow, event: MouseEvent) => setMenu({ dialog, ...menuPoint(event) })}
          onDelete={askToDelete}
        />
      ) : isEmpty ? (
        <NothingStored server={server} loading={<NoDialogs>{ON_THEIR_WAY}</NoDialogs>}>
          <NoDialogs>
            {list.isSynced
              ? "Диалогов пока нет. Задайте вопрос в поле ввода — диалог создастся сам."
              : ON_THEIR_WAY}
          </NoDialogs>
        </NothingStored>
      ) : dialogs ? (
        <NoDialogs>
          <Said>Ничего не найдено</Said>
        </NoDialogs>
      ) : (
        !error && <Loading rows={8} rowHeight={52} />
      )}
      {error && <ErrorLine>{error}</ErrorLine>}
      {menu && (
        <ContextMenu
          x={menu.x}
          y={menu.y}
          title="Доступ к чату"
          items={DIALOG_ACCESS_LEVELS.map((level) => ({
            label: ACCESS_WORDS[level].choice,
            icon: ACCESS_WORDS[level].icon,
            checked: level === menu.dialog.access_level,
            // Only a step up to "public" asks first. Choosing "public" for a dialog that already
            // has it, or any other level, goes straight to `changeAccess`.
            onSelect: () =>
              level === "public" && level !== menu.dialog.access_level
                ? askToPublish(menu.dialog)
                : changeAccess(menu.dialog, level),
          }))}
          onClose={() => setMenu(null)}
        />
      )}
      {question}
    </aside>
  );
}

/** Whoever the dialog belongs to, it is shown as long as nobody can tell. */
function fits(isOwn: boolean | null, filter: OwnFilter) {
  // With the owner unknown (null), "all" and "mine" show the dialog, as null is not false, and
  // "others" leaves it out. A dialog known to be someone else's passes "all" and "others".
  return filter === "all" || (filter === "mine" ? isOwn !== false : isOwn === false);
}

/**
 * Rows 5, 8, 9 with 9 pinned become 9, 5, 8; the others keep their order. It works on rows already
 * filtered, so a pinned dialog that the filter leaves out is not brought back, and the list is
 * returned as it came. During a search the caller passes undefined, which matches no row.
 */
function pinFirst(dialogs: DialogRow[], pinnedId: number | undefined) {
  const pinned = dialogs.find(({ id }) => id === pinnedId);
  return pinned ? [pinned, ...dialogs.filter((dialog) => dialog !== pinned)] : dialogs;
}

/**
 * Used both while the first rows load and when the list is empty but not yet synced, so that "no
 * dialogs" is not claimed too early.
 */
const ON_THEIR_WAY = "Идёт синхронизация с сервером…";

function NoDialogs({ children }: { children: ReactNode }) {
  return <p className="dialogs-empty note">{children}</p>;
}
