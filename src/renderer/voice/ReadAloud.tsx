import { useEffect, useState, useSyncExternalStore } from "react";
import { PlayerBar } from "../kit/controls/PlayerBar.tsx";
import { useTimedState } from "../kit/hooks/useTimedState.ts";
import { HEARS_SPEECH } from "./hearsSpeech.ts";
import { type Speech, ttsPlayer } from "./TtsPlayer.ts";
import { VoiceBundlesModal } from "./VoiceBundlesModal.tsx";

const FAILURE_SHOWN_MS = 8000;

/** Reads a text aloud, or stops it, whoever has begun it. Without a voice it offers to fetch one. */
export function ReadAloud({ text }: { text: string }) {
  return HEARS_SPEECH && text.trim() !== "" && <ReadAloudButton text={text} />;
}

function ReadAloudButton({ text }: { text: string }) {
  const speech = useSyncExternalStore(ttsPlayer.subscribe, () =>
    ttsPlayer.speech.text === text ? ttsPlayer.speech : null,
  );
  const [offersVoices, setOffersVoices] = useState(false);
  const state = speech?.state ?? "idle";
  const [failure, setFailure] = useTimedState<Speech | null>(null, FAILURE_SHOWN_MS);
  useEffect(() => {
    if (speech?.state === "error") setFailure(speech);
  }, [speech, setFailure]);

  async function press() {
    if (ttsPlayer.speech.text === text && ttsPlayer.isActive()) return ttsPlayer.stop();
    const isAccepted = await ttsPlayer.speak(text);
    if (!isAccepted && ttsPlayer.speech.state === "idle") setOffersVoices(true);
  }

  return (
    <>
      <PlayerBar state={state === "error" ? "idle" : state} onPress={press} />
      {failure && failure === speech && (
        <span className="note" role="alert">
          {" "}
          Озвучка не удалась: {failure.message}
        </span>
      )}
      {offersVoices && <VoiceBundlesModal onClose={() => setOffersVoices(false)} />}
    </>
  );
}
