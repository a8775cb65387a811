import type { ComponentProps, ReactNode } from "react";
import { Icon } from "../Icon.tsx";
import "./Chip.css";

type Props = {
  selected?: boolean;
  disabled?: boolean;
  title?: string;
  onClick: () => void;
  children: ReactNode;
};

/** One choice among a few that stand side by side. */
export function Chip({ selected = false, disabled, title, onClick, children }: Props) {
  return (
    <button
      type="button"
      className="chip"
      aria-pressed={selected}
      disabled={disabled}
      title={title}
      onClick={onClick}
    >
      {selected && <Icon name="check" size={12} />}
      {children}
    </button>
  );
}

/** A thing that leads on: a tag, a filter that is set elsewhere. */
export function LinkChip(props: Omit<ComponentProps<"button">, "className" | "type">) {
  return <button type="button" className="chip" {...props} />;
}
