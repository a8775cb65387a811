/*
 * Draws one message of a dialog: the user's own as question text, others as an answer with a caret
 * at the end while it grows. The row beneath, with author and actions, comes once the text is
 * complete, and its actions reach the screen through one shared object.
 */
import { memo } from "react";
import type { OpenDocumentRef } from "../nav/OpenDocumentRef.ts";
import { AnswerText } from "./AnswerText.tsx";
import type { ShownMessage } from "./dialogState.ts";
import { MessageMetaRow } from "./MessageMetaRow.tsx";
import { QuestionText } from "./QuestionText.tsx";

/** What can be done with a message. One object for all, which never changes. */
export type MessageActions = {
  onOpenTrace: (traceId: string) => void;
  onShare: () => void;
  onEdit: (message: ShownMessage) => void;
  onOpenDocumentRef: OpenDocumentRef;
};

type Props = {
  message: ShownMessage;
  authorName: string | null;
  /** The assistant is still writing it. */
  isGrowing: boolean;
  canEdit: boolean;
  actions: MessageActions;
};

/**
 * memo compares props shallowly, so a message whose object is unchanged isn't drawn again while
 * another grows, provided that actions keeps its identity.
 */
export const ChatMessageBubble = memo(({ message, authorName, isGrowing, canEdit, actions }: Props) => {
  const { role, content } = message;
  const isOwn = role === "user";
  // A question without a server_id can't be edited, even if canEdit is true.
  const onEdit = canEdit && isOwn && message.server_id ? () => actions.onEdit(message) : undefined;
  return (
    <article className={isOwn ? "message own" : "message"}>
      <div className="bubble">
        {isOwn ? (
          <QuestionText text={content} onOpenDocumentRef={actions.onOpenDocumentRef} />
        ) : (
          <AnswerText text={content} tail={isGrowing && <span className="caret" />} />
        )}
      </div>
      {!isGrowing && (
        <MessageMetaRow
          message={message}
          authorName={authorName}
          onOpenTrace={actions.onOpenTrace}
          onShare={actions.onShare}
          onEdit={onEdit}
        />
      )}
    </article>
  );
});
