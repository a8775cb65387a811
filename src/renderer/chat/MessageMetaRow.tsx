/*
 * Draws the line under a message from what the message and its parsed stats hold, leaving out what
 * is absent. The role decides much of it: a question can show the edit mark and button, an answer
 * has reading aloud and the trace. Copying takes the content as it stands, while reading aloud
 * gets it through cleanAnswer.
 */
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useCopied } from "../kit/hooks/useCopied.ts";
import { Icon } from "../kit/Icon.tsx";
import { formatChatTimeFull, formatChatTimeShort } from "../lib/format.ts";
import { ReadAloud } from "../voice/ReadAloud.tsx";
import { cleanAnswer } from "./cleanAnswer.ts";
import type { ShownMessage } from "./dialogState.ts";
import { parseMessageStats } from "./messageStats.ts";

type Props = {
  message: ShownMessage;
  /** Null when nobody knows who has asked. */
  authorName: string | null;
  onOpenTrace: (traceId: string) => void;
  onShare: () => void;
  onEdit?: () => void;
};

/** Who has written a message and when, how long an answer took, and what can be done with it. */
export function MessageMetaRow({ message, authorName, onOpenTrace, onShare, onEdit }: Props) {
  // Without a creation time the author's name is not shown either, as both stand in one element.
  const { id, role, content, created_at: createdAt, edited } = message;
  const isOwn = role === "user";
  const stats = parseMessageStats(message.stats);
  // The message's own trace id comes first. The one in the stats is used when that is null or
  // undefined.
  const traceId = message.trace_id ?? stats?.trace_id;
  // Stays falsy when there is no trace id. The summary is then plain text instead of a button, and
  // an answer has no trace button.
  const openTrace = traceId && (() => onOpenTrace(traceId));
  const { isCopied, copy } = useCopied(1500);

  return (
    <div className="message-meta">
      {createdAt && (
        <span title={formatChatTimeFull(createdAt)}>
          {[isOwn ? authorName : "Korvan", formatChatTimeShort(createdAt)].filter(Boolean).join(" • ")}
        </span>
      )}
      {stats?.summary &&
        (openTrace ? (
          <button
            type="button"
            className="message-stats"
            aria-label="Подробно — как строился ответ"
            title="Подробно — как строился ответ"
            onClick={openTrace}
          >
            <Icon name="timer" size={13} /> {stats.summary}
          </button>
        ) : (
          <span className="message-stats">
            <Icon name="timer" size={13} /> {stats.summary}
          </span>
        ))}
      {isOwn && edited && <span>изменено</span>}
      <span className="message-acts">
        {isOwn && onEdit && <IconButton icon="squarePen" label="Изменить сообщение" onClick={onEdit} />}
        {!isOwn && <ReadAloud id={id} text={cleanAnswer(content)} />}
        <IconButton
          icon={isCopied ? "check" : "clipboard"}
          label="Копировать"
          onClick={() => copy(content)}
        />
        <IconButton icon="link2" label="Поделиться ссылкой на диалог" onClick={onShare} />
        {!isOwn && openTrace && <IconButton icon="search" label="Трассировка" onClick={openTrace} />}
      </span>
    </div>
  );
}
