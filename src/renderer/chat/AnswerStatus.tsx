/*
 * Shows a status line while an answer streams but has gone quiet. React subscribes to the answer
 * through one function that also starts a timer, so quietness is asked again on each change and
 * each second.
 */
import { useCallback, useSyncExternalStore } from "react";
import { WaveLine } from "../kit/controls/Wave.tsx";
import type { GrowingAnswer } from "./GrowingAnswer.ts";

type Props = {
  answer: GrowingAnswer;
  isStreaming: boolean;
  label: string | null;
};

const CHECK_MS = 1000;

const CHAT_STATUS_LABELS: Record<string, string> = {
  connecting: "Соединение",
  "Подключение...": "Соединение",
  "Переключение на запасной режим": "Готовим ответ",
};

/** Says what the assistant is doing while nothing new can be read. */
export function AnswerStatus({ answer, isStreaming, label }: Props) {
  const subscribe = useCallback(
    (notify: () => void) => {
      const unsubscribe = answer.subscribe(notify);
      // No event tells that nothing comes.
      const timer = isStreaming ? setInterval(notify, CHECK_MS) : undefined;
      return () => {
        unsubscribe();
        clearInterval(timer);
      };
    },
    [answer, isStreaming],
  );
  const isQuiet = useSyncExternalStore(subscribe, () => answer.isQuiet());
  // An unlisted label is shown as it came; null or an empty one gives the general wording.
  const text = label ? (CHAT_STATUS_LABELS[label] ?? label) : "Генерируем ответ…";
  return <WaveLine>{isStreaming && isQuiet && text}</WaveLine>;
}
