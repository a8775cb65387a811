import type { ReactNode } from "react";
import "./Choice.css";

type Props = {
  /** Shared by the cards of one choice. */
  name: string;
  label: string;
  hint?: string;
  selected: boolean;
  disabled?: boolean;
  onSelect: () => void;
  /** What can be done with the choice without making it. */
  children?: ReactNode;
};

export function RadioCard({ name, label, hint, selected, disabled, onSelect, children }: Props) {
  return (
    <label className="radio-card">
      <input type="radio" name={name} checked={selected} disabled={disabled} onChange={onSelect} />
      <span>
        {label}
        {hint && <span className="note">{hint}</span>}
      </span>
      {children}
    </label>
  );
}
