import { memo, type RefObject, useSyncExternalStore } from "react";
import { goToEnd } from "../kit/Composer.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { ChatMessageBubble, type MessageActions } from "./ChatMessageBubble.tsx";
import type { ShownMessage } from "./dialogState.ts";
import type { GrowingAnswer } from "./GrowingAnswer.ts";
import { useListPlace } from "./useListPlace.ts";

type Props = {
  messages: readonly ShownMessage[];
  /** So many come before them, and are not known yet. */
  earlierCount: number;
  answer: GrowingAnswer;
  isStreaming: boolean;
  /** Of the questions; null when somebody else has asked them. */
  authorName: string | null;
  canEdit: boolean;
  actions: MessageActions;
  /** What scrolls. */
  list: RefObject<HTMLDivElement | null>;
  /** Of the next question. */
  field: RefObject<HTMLTextAreaElement | null>;
};

export const MessageList = memo((props: Props) => {
  const { messages, earlierCount, answer, isStreaming, authorName, canEdit, actions, list, field } = props;
  const grown = useSyncExternalStore(answer.subscribe, answer.get);
  const isGrowing = isStreaming && grown !== "";
  const known = isGrowing ? [...messages, { role: "assistant" as const, content: grown }] : messages;

  const count = earlierCount + messages.length;
  const place = useListPlace(list, count, { earlierCount, isStreaming });
  const { from, to } = place;

  return (
    <div className="messages">
      <div ref={list} className="messages-scroller" onScroll={place.onScroll} onWheel={place.onWheel}>
        <div ref={place.column} className="messages-column">
          {known.length === 0 && (
            <p className="messages-empty note">Задайте вопрос — ответ появится здесь.</p>
          )}
          {known.slice(from - earlierCount, to - earlierCount).map((message, index) => (
            <ChatMessageBubble
              // biome-ignore lint/suspicious/noArrayIndexKey: the answer that grows becomes the next message in its place
              key={from + index}
              message={message}
              authorName={authorName}
              isGrowing={isGrowing && from + index === count}
              canEdit={canEdit}
              actions={actions}
            />
          ))}
        </div>
      </div>
      {/* They lie over the list, which would get no turn of the wheel from here. */}
      <div className="messages-ways" onWheel={({ deltaY }) => list.current?.scrollBy(0, deltaY)}>
        {place.isFarFromStart && <IconButton icon="arrowUp" label="Наверх" onClick={place.scrollToStart} />}
        {place.isFarFromEnd && (
          <IconButton
            icon="arrowDown"
            label="Вниз"
            title="В самый низ"
            onClick={() => {
              place.scrollToEnd();
              // The button goes, and the focus with it.
              goToEnd(field.current);
              field.current?.focus();
            }}
          />
        )}
      </div>
    </div>
  );
});
