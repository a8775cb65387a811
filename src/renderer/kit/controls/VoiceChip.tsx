import { Wave } from "./Wave.tsx";
import "./VoiceChip.css";

type Props = {
  /** How long the microphone has been listening; null once it has stopped and the words are being made out. */
  seconds: number | null;
};

export function VoiceChip({ seconds }: Props) {
  if (seconds === null) return <span className="voice-chip">распознаю…</span>;
  return (
    <span className="voice-chip recording">
      ● {Math.floor(seconds / 60)}:{String(seconds % 60).padStart(2, "0")}
      <Wave />
    </span>
  );
}
