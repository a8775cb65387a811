/*
 * Shows the history of notifications in a modal and opens what a row links to. Mounting `History`
 * starts `readHistory`, which fetches the list and then marks everything as read in the
 * background. The rows on the screen keep the `read_at` they were fetched with, and that value
 * decides about the unread class and the dot. A click goes through `open`, which closes the modal
 * before it follows the link.
 */
import type { NotificationRow } from "../../domain/repositories/NotificationRepository.ts";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { Icon } from "../kit/Icon.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { Rows } from "../kit/rows/Rows.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { formatNotificationTime } from "./formatNotificationTime.ts";
import { describeNotification, notificationLink } from "./notificationRows.ts";
import "./NotificationsModal.css";

type Props = {
  visible: boolean;
  onClose: () => void;
  onOpenLink: (link: string) => void;
};

/**
 * In pixels, used for each row and for the height of the whole list: 3 rows make 198. Both uses
 * have to agree, or the list would be cut off or leave a gap.
 */
const ROW_HEIGHT = 66;

/** The notifications of all groups that have come to this computer. */
export function NotificationsModal({ visible, ...props }: Props) {
  // Each opening reads them anew.
  return visible && <History {...props} />;
}

/**
 * The list must be read before the marking: the other way round the new rows would arrive as read
 * and nothing would stand out. The marking is not awaited, and its failure is swallowed, so it can
 * neither delay nor spoil the list. At most 200 rows are asked for.
 */
async function readHistory() {
  const { items } = await callDomain("push.notificationsList", { limit: 200 });
  // From now on they count as read; those on the screen keep how they were.
  callDomain("push.notificationsMarkAllRead").catch(() => {});
  return items;
}

function History({ onClose, onOpenLink }: Omit<Props, "visible">) {
  const history = useLiveData(readHistory);

  // A row without a link still closes the modal; there is just nothing to open after it.
  function open(row: NotificationRow) {
    // `read_at` is the value from the fetch, so a new row is marked singly too, even though all
    // were marked after reading. Nobody waits for the answer.
    if (row.read_at === null) callDomain("push.notificationMarkRead", { id: row.id }).catch(() => {});
    const link = notificationLink(row);
    onClose();
    if (link) onOpenLink(link);
  }

  return (
    <ModalFrame title="Уведомления" width={600} onClose={onClose}>
      <p className="note">История push-уведомлений всех групп</p>
      <LoadState
        {...history}
        empty={
          <EmptyState icon="bell">
            <b>Уведомлений пока нет</b>
            <br />
            Здесь появится история уведомлений чатов, документов и видеоконференций
          </EmptyState>
        }
      >
        {(rows) => (
          <div className="notifications" style={{ height: rows.length * ROW_HEIGHT }}>
            <Rows
              label="Уведомления"
              rows={rows}
              keyOf={({ id }) => id}
              rowHeight={ROW_HEIGHT}
              classOf={({ read_at }) => (read_at === null ? "unread" : undefined)}
              opener={(row) => ({ onClick: () => open(row) })}
            >
              {(row) => <Notification row={row} />}
            </Rows>
          </div>
        )}
      </LoadState>
    </ModalFrame>
  );
}

/**
 * The dot has its own label because the unread state would otherwise be visible only. A missing
 * group name drops out of the line together with its separator.
 */
function Notification({ row }: { row: NotificationRow }) {
  const { icon, title } = describeNotification(row);
  return (
    <>
      <Icon name={icon} size={18} />
      <span className="notification">
        <span className="notification-head">
          {row.read_at === null && <i role="img" aria-label="Новое" />}
          <b className="ellipsis">{title}</b>
          <span className="note tabular">
            {[row.group_name, formatNotificationTime(row.created_at)].filter(Boolean).join(" · ")}
          </span>
        </span>
        <span className="ellipsis">{row.message}</span>
      </span>
    </>
  );
}
