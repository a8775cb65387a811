import { IconButton } from "./IconButton.tsx";
import "./PlayerBar.css";

type Props = {
  state: "idle" | "preparing" | "loading" | "playing";
  /** Starts the reading, or ends it in whatever state it is. */
  onPress: () => void;
};

const STATES = {
  idle: { icon: "volume2", label: "Озвучить" },
  preparing: { icon: "refreshCw", label: "Готовим голос…" },
  loading: { icon: "refreshCw", label: "Озвучиваем…" },
  playing: { icon: "square", label: "Остановить озвучку" },
} as const;

/** Reads a text aloud, and tells how far it is while nothing can be heard yet. */
export function PlayerBar({ state, onPress }: Props) {
  const { icon, label } = STATES[state];
  const isWaiting = state === "preparing" || state === "loading";
  return (
    <span className={state === "idle" ? "player-bar" : "player-bar active"}>
      <IconButton
        icon={icon}
        size={icon === "square" ? 12 : 15}
        label={label}
        spinning={isWaiting}
        onClick={onPress}
      />
      {isWaiting && <span role="status">{label}</span>}
    </span>
  );
}
