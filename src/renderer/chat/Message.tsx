/*
 * Draws one message as a bubble: the user's own text as it is, an answer through AnswerText. While
 * the answer grows it has a caret at its end and no row of details below.
 */
import { memo } from "react";
import { AnswerText } from "./AnswerText.tsx";
import type { ShownMessage } from "./dialogState.ts";
import { MessageMetaRow } from "./MessageMetaRow.tsx";

/** What can be done with a message. One object for all, which never changes. */
export type MessageActions = {
  onOpenTrace?: (traceId: string) => void;
  onShare?: () => void;
  onEdit: (message: ShownMessage) => void;
};

type Props = {
  message: ShownMessage;
  authorName: string;
  /** The assistant is still writing it. */
  isGrowing: boolean;
  canEdit: boolean;
  actions: MessageActions;
};

export const Message = memo(({ message, authorName, isGrowing, canEdit, actions }: Props) => {
  const { role, content } = message;
  const isOwn = role === "user";
  // Undefined leaves out the edit button. A question without a server_id cannot be edited. It is
  // spread after the actions, so it replaces their onEdit, which needs the message as an argument.
  const onEdit = canEdit && isOwn && message.server_id ? () => actions.onEdit(message) : undefined;
  return (
    <article className={isOwn ? "message own" : "message"}>
      <div className="bubble">
        {isOwn ? content : <AnswerText text={content} tail={isGrowing && <span className="caret" />} />}
      </div>
      {!isGrowing && <MessageMetaRow {...actions} {...{ message, authorName, onEdit }} />}
    </article>
  );
});
