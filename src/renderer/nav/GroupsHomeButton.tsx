import { BrandEye } from "../kit/BrandEye.tsx";
import { useTimedState } from "../kit/hooks/useTimedState.ts";
import "./GroupsHomeButton.css";

// Two pulses of 0.9 s, and a little air.
const PULSE_MS = 1900;

/** The way back to the groups hub; nothing where there is no way back. */
export function GroupsHomeButton({ onHome }: { onHome?: () => void }) {
  const [pulse, setPulse] = useTimedState(0, PULSE_MS);
  if (!onHome) return null;
  return (
    <button
      type="button"
      className="groups-home"
      aria-label="Ваши группы — выбрать другую"
      title="Ваши группы"
      onClick={() => {
        setPulse(pulse + 1);
        onHome();
      }}
    >
      {/* Drawn anew on every click: a second click starts the pulse from its beginning. */}
      <BrandEye key={pulse} width={22} className={pulse > 0 ? "pulsing" : undefined} />
      Группы
    </button>
  );
}
