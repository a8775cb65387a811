/*
 * Draws the dialogs as rows with a title, a time and the actions the user may take on each. It
 * keeps no list of its own: order and filtering are settled by the caller, and each click is
 * passed up with its dialog. Ownership, worked out per row from the dialog and the user's id,
 * decides which buttons and which icon a row gets. A row can also be opened in a new tab when the
 * caller gives `openViewTab`.
 */
import type { MouseEvent } from "react";
import type { DialogRow } from "../../domain/utils/chat.ts";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Icon } from "../kit/Icon.tsx";
import { Rows } from "../kit/rows/Rows.tsx";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { formatChatTimeFull, formatUtc3DateTime } from "../lib/format.ts";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import { ACCESS_WORDS } from "./dialogAccess.ts";
import { dialogOwnership } from "./dialogOwnership.ts";

type Props = {
  dialogs: DialogRow[];
  /** What was searched for. */
  query: string;
  userId: number | null;
  openId: number | undefined;
  /** Whose access is being changed. */
  menuId: number | undefined;
  onOpen: (dialog: DialogRow, event: MouseEvent) => void;
  openViewTab?: OpenViewTab;
  onChangeAccess: (dialog: DialogRow, event: MouseEvent) => void;
  onDelete: (dialog: DialogRow) => void;
};

/**
 * In pixels, for rows of a fixed height. The loading placeholder in `DialogsSide` uses 52 too;
 * change both together, or the list shifts when it arrives.
 */
const ROW_HEIGHT = 52;

/**
 * An empty title falls back as a missing one does. The questions and error texts in `DialogsSide`
 * use it too, so a dialog is called the same everywhere here.
 */
export const titleOfDialog = ({ title }: DialogRow) => title || "Новый диалог";

/**
 * Ownership has three values: true gives a row both the access badge and the delete button, null
 * (not known) only the delete button, and false neither. A dialog that is open and also has its
 * access menu showing is marked "open", as that is tested first.
 */
export function DialogsList({ dialogs, userId, openId, menuId, openViewTab, ...props }: Props) {
  // `attach` gets an empty action for the plain click, because the `onClick` written after its
  // spread wins. That one passes the mouse event on, and `DialogsSide` reads the click count and
  // the time from it.
  const { attach, menuNode } = useOpenInNewTab();
  return (
    <>
      <Rows
        className="dialogs-list"
        label="Диалоги"
        rows={dialogs}
        query={props.query}
        keyOf={({ id }) => id}
        rowHeight={ROW_HEIGHT}
        classOf={({ id }) => (id === openId ? "open" : id === menuId ? "chosen" : undefined)}
        opener={(dialog) => ({
          "aria-current": dialog.id === openId,
          ...attach(
            () => {},
            openViewTab &&
              ((options) =>
                openViewTab(
                  { name: "dialogs", dialogId: dialog.id },
                  { title: titleOfDialog(dialog), ...options },
                )),
          ),
          // Not given to `attach`, which tells nobody how it was clicked.
          onClick: (event) => props.onOpen(dialog, event),
        })}
        end={(dialog) => (
          <>
            {dialogOwnership(dialog, userId) && (
              <AccessBadge dialog={dialog} onClick={(event) => props.onChangeAccess(dialog, event)} />
            )}
            {dialogOwnership(dialog, userId) !== false && (
              <IconButton
                icon="trash2"
                size={13}
                label={`Удалить диалог «${titleOfDialog(dialog)}»`}
                title="Удалить диалог"
                onClick={() => props.onDelete(dialog)}
              />
            )}
          </>
        )}
      >
        {(dialog) => <DialogWords dialog={dialog} isOwn={dialogOwnership(dialog, userId)} />}
      </Rows>
      {menuNode}
    </>
  );
}

/**
 * With `isOwn` null there is no icon at all, rather than a guess between "mine" and "someone
 * else's".
 */
function DialogWords({ dialog, isOwn }: { dialog: DialogRow; isOwn: boolean | null }) {
  // A dialog with no time of a last message shows when it was updated.
  const time = dialog._last_msg_at ?? dialog.updated_at;
  return (
    <>
      <span className="ellipsis">{titleOfDialog(dialog)}</span>
      <span className="note tabular">
        {isOwn !== null && (
          <span title={isOwn ? "Мой чат" : "Чужой чат"}>
            <Icon name={isOwn ? "user" : "users"} size={12} />
          </span>
        )}
        <span title={formatChatTimeFull(time)}>{formatUtc3DateTime(time)}</span>
      </span>
    </>
  );
}

type BadgeProps = { dialog: DialogRow; onClick: (event: MouseEvent) => void };

function AccessBadge({ dialog: { access_level: level }, onClick }: BadgeProps) {
  // A level without words of its own is shown as access for the group's members, so the badge has
  // an icon and a label in that case too.
  const { icon, label } = ACCESS_WORDS[level] ?? ACCESS_WORDS.group_members;
  return (
    <button
      type="button"
      className={level === "link" ? "access-badge by-link" : "access-badge"}
      aria-label={`Доступ: ${label.toLowerCase()} — изменить`}
      title={`${label} — нажмите, чтобы изменить`}
      onClick={onClick}
    >
      <Icon name="share2" size={12} />
      <Icon name={icon} size={12} />
    </button>
  );
}
