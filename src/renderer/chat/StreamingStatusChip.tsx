/*
 * Shows a short status while an answer is being worked on and nothing new has come in. Whether it
 * is quiet is asked of the answer itself, each time it notifies and, while work goes on, once a
 * second as well.
 */
import { useCallback, useSyncExternalStore } from "react";
import { WaveLine } from "../kit/controls/Wave.tsx";
import type { GrowingAnswer } from "./GrowingAnswer.ts";

type Props = {
  answer: GrowingAnswer;
  isWorking: boolean;
  label: string | null;
};

const CHECK_MS = 1000;

const CHAT_STATUS_LABELS: Record<string, string> = {
  connecting: "Соединение",
  "Подключение...": "Соединение",
  "Переключение на запасной режим": "Готовим ответ",
};

/** Says what the assistant is doing while nothing new can be read. */
export function StreamingStatusChip({ answer, isWorking, label }: Props) {
  const subscribe = useCallback(
    (notify: () => void) => {
      const unsubscribe = answer.subscribe(notify);
      // No event tells that nothing comes.
      const timer = isWorking ? setInterval(notify, CHECK_MS) : undefined;
      return () => {
        unsubscribe();
        clearInterval(timer);
      };
    },
    [answer, isWorking],
  );
  const isQuiet = useSyncExternalStore(subscribe, () => answer.isQuiet());
  // A label without an entry in the table is shown as it came.
  const text = label ? (CHAT_STATUS_LABELS[label] ?? label) : "Генерируем ответ…";
  return <WaveLine>{isWorking && isQuiet && text}</WaveLine>;
}
