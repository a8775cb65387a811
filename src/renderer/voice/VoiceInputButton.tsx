/*
 * Drives one recording at a time and shows its state as icon, title and pressed look. The state
 * changes only when the recording reports it, and a press reads it to choose between starting,
 * stopping and cancelling. Text and failures go straight to the owner, who can also end a
 * dictation through the ref.
 */
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from "react";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useLatest } from "../kit/hooks/useLatest.ts";
import { type Listener, Recording, type VoiceState } from "./Recording.ts";

type Props = Listener & {
  /** Keeps a dictation from beginning. */
  disabled?: boolean;
  ref?: Ref<{ stopAndTranscribe: () => void }>;
};

const STATES = {
  idle: { icon: "mic", size: 17, title: "Голосовой ввод" },
  recording: { icon: "square", size: 14, title: "Остановить и распознать" },
  transcribing: { icon: "x", size: 16, title: "Прервать распознавание" },
} as const;

/** Takes dictation: the first press begins, the second ends, and a third gives up what is still being made out. */
export function VoiceInputButton({ disabled = false, ref, ...listener }: Props) {
  const [state, setState] = useState<VoiceState>("idle");
  const recording = useRef<Recording>(null);
  // A recording lasts over many renders. Its callbacks look up the listener here when they are
  // called, or they would keep the functions of the render in which the dictation began.
  const newestListener = useLatest(listener);
  // The ref is read at unmount, so the latest recording is cancelled and not the null of the first
  // render.
  useEffect(() => () => recording.current?.cancel(), []);
  // Before the first press there is no recording, and the call does nothing.
  useImperativeHandle(ref, () => ({ stopAndTranscribe: () => recording.current?.stop() }), []);

  function press() {
    if (state === "recording") return recording.current?.stop();
    if (state === "transcribing") return recording.current?.cancel();
    recording.current = new Recording({
      onPartial: (text) => newestListener.current.onPartial(text),
      onTranscribe: (text) => newestListener.current.onTranscribe(text),
      onFailure: (message) => newestListener.current.onFailure(message),
      onStateChange(next) {
        setState(next);
        newestListener.current.onStateChange(next);
      },
    });
  }

  const { icon, size, title } = STATES[state];
  return (
    <IconButton
      icon={icon}
      size={size}
      filled={state === "recording"}
      label="Голосовой ввод"
      title={title}
      aria-pressed={state !== "idle"}
      test-id="voice-input-btn"
      disabled={disabled && state === "idle"}
      onClick={press}
    />
  );
}
