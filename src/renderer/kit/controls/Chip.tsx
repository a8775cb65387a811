import type { ComponentProps, ReactNode } from "react";
import { useOneStop } from "../hooks/useOneStop.ts";
import { Icon } from "../Icon.tsx";
import { useFieldGroup } from "./Field.tsx";
import "./Chip.css";

type Props = {
  selected?: boolean;
  disabled?: boolean;
  title?: string;
  onClick: () => void;
  children: ReactNode;
};

/** Chips of which one is chosen. */
export function ChipChoice({ label, children }: { label?: string; children: ReactNode }) {
  return (
    <fieldset {...useFieldGroup(label)} {...useOneStop<HTMLFieldSetElement>()} className="row">
      {children}
    </fieldset>
  );
}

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
