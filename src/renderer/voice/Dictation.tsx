import { type ComponentRef, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { VoiceChip } from "../kit/controls/VoiceChip.tsx";
import { useTimedState } from "../kit/hooks/useTimedState.ts";
import { DictatedText } from "./DictatedText.ts";
import { HEARS_SPEECH } from "./hearsSpeech.ts";
import type { VoiceState } from "./Recording.ts";
import { VoiceInputButton } from "./VoiceInputButton.tsx";

type Props = {
  /** People dictate into it. */
  field: RefObject<HTMLTextAreaElement | null>;
  text: string;
  onText: (text: string) => void;
  /** The field takes no dictation now: the answer to what was dictated has begun, for one. */
  disabled?: boolean;
};

const LIMIT_S = 120;
const HINT_MS = 4000;

/** The microphone of a field, with how it fares beside it. Goes into the `tools` of a `Composer`. */
export function Dictation(props: Props) {
  // Another key ends a dictation: what is still being made out, or said to somebody else, would begin the next question.
  return HEARS_SPEECH && <DictationTools key={String(props.disabled)} {...props} />;
}

function DictationTools({ field, text, onText, disabled }: Props) {
  const [state, setState] = useState<VoiceState>("idle");
  const [hint, setHint] = useTimedState<string | null>(null, HINT_MS);
  const button = useRef<ComponentRef<typeof VoiceInputButton>>(null);
  const seconds = useSeconds(state === "recording");
  useEffect(() => {
    if (seconds >= LIMIT_S) button.current?.stopAndTranscribe();
  }, [seconds]);

  const dictated = useRef(new DictatedText(text));
  const written = useRef(text);
  // Before anything else can be written: a text that didn't come from here is the user's.
  useLayoutEffect(() => {
    if (text !== written.current) dictated.current.settle(text);
    written.current = text;
  }, [text]);

  function write(spoken: string) {
    const { value = "", selectionStart = 0, selectionEnd = 0, selectionDirection } = field.current ?? {};
    const next = dictated.current.write(spoken);
    written.current = next;
    flushSync(() => onText(next));
    // The cursor and the view go along with the words, but for one that is correcting something before them.
    if (selectionStart < value.length) {
      field.current?.setSelectionRange(selectionStart, selectionEnd, selectionDirection);
    } else field.current?.scrollTo(0, field.current.scrollHeight);
  }

  return (
    <>
      {hint && (
        <span className="note" role="status">
          {hint}
        </span>
      )}
      {state !== "idle" && <VoiceChip seconds={state === "recording" ? seconds : null} />}
      <VoiceInputButton
        ref={button}
        disabled={disabled}
        onStateChange={(next) => {
          if (next === "recording") dictated.current = new DictatedText(text);
          setState(next);
        }}
        onPartial={write}
        onTranscribe={(spoken) => {
          if (spoken) write(spoken);
          else setHint("Не расслышал — попробуйте ещё раз, говорите громче и чётче");
        }}
        onFailure={setHint}
      />
    </>
  );
}

/** How long something has been running. */
function useSeconds(isRunning: boolean) {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => setSeconds((old) => old + 1), 1000);
    return () => {
      clearInterval(timer);
      setSeconds(0);
    };
  }, [isRunning]);
  return seconds;
}
