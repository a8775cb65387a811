import { RadioCard } from "../kit/controls/RadioCard.tsx";
import { Wave } from "../kit/controls/Wave.tsx";
import { Icon } from "../kit/Icon.tsx";

type Props = {
  /** Shared by all voices. */
  name: string;
  voice: { id: string; label: string };
  selected: boolean;
  onSelect: () => void;
  /** A sample of this voice can be heard, or is about to. */
  previewBusy: boolean;
  onPreview: () => void;
};

/** A voice is chosen by its card and heard by its button. */
export function VoiceOptionRow({ name, voice, selected, onSelect, previewBusy, onPreview }: Props) {
  const label = `Прослушать ${voice.label}`;
  return (
    <RadioCard name={name} label={voice.label} selected={selected} onSelect={onSelect}>
      <button
        type="button"
        className="icon-button"
        aria-label={label}
        title={label}
        aria-busy={previewBusy || undefined}
        onClick={onPreview}
      >
        {previewBusy ? <Wave /> : <Icon name="play" size={14} />}
      </button>
    </RadioCard>
  );
}
