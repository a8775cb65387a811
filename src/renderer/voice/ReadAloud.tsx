import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { PlayerBar } from "../kit/controls/PlayerBar.tsx";
import { useTimedState } from "../kit/hooks/useTimedState.ts";
import { HEARS_SPEECH } from "./hearsSpeech.ts";
import { type Speech, ttsPlayer } from "./TtsPlayer.ts";
import { VoiceBundlesModal } from "./VoiceBundlesModal.tsx";

type Props = {
  text: string;
  /** Tells texts with the same words apart. */
  id?: Speech["id"];
};

const FAILURE_SHOWN_MS = 8000;
/** The package may be damaged. */
const REPAIR = "Если это повторяется, удалите голосовой пакет и скачайте его снова.";

/** Reads a text aloud, or stops it, whoever has begun it. When it can't start, it offers to fetch a voice. */
export function ReadAloud({ text, id = text }: Props) {
  return HEARS_SPEECH && text.trim() !== "" && <ReadAloudButton text={text} id={id} />;
}

function ReadAloudButton({ text, id }: Required<Props>) {
  const speech = useSyncExternalStore(ttsPlayer.subscribe, () =>
    ttsPlayer.speech.id === id ? ttsPlayer.speech : null,
  );
  const state = speech?.state ?? "idle";
  const [failure, setFailure] = useTimedState<Speech | null>(null, FAILURE_SHOWN_MS);
  /** With why the voice that is here could not speak. */
  const [offer, setOffer] = useState<{ failure?: string } | null>(null);
  /** After a press, until something is heard. */
  const isAwaited = useRef(false);
  useEffect(() => {
    if (speech?.state === "playing") isAwaited.current = false;
    if (speech?.state !== "error") return;
    if (!isAwaited.current) return setFailure(speech);
    setOffer({ failure: `Озвучка не удалась: ${speech.message}. ${REPAIR}` });
  }, [speech, setFailure]);

  async function press() {
    const isRead = ttsPlayer.speech.id === id && ttsPlayer.isActive();
    isAwaited.current = !isRead;
    if (isRead) return ttsPlayer.stop();
    const isAccepted = await ttsPlayer.speak(text, { id });
    if (!isAccepted && ttsPlayer.speech.state === "idle") setOffer({});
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
      {offer && <VoiceBundlesModal failure={offer.failure} onClose={() => setOffer(null)} />}
    </>
  );
}
