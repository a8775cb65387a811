import type { ReactNode } from "react";
import "./Choice.css";

type Props = {
  checked: boolean;
  /** Shows a dash: some of what the box stands for is chosen, not all. */
  partial?: boolean;
  disabled?: boolean;
  onChange: (checked: boolean) => void;
  /** The accessible name of a box without words beside it. */
  label?: string;
  /** Says what the choice means. */
  hint?: string | null;
  children?: ReactNode;
};

export function Checkbox({ checked, partial = false, disabled, onChange, label, hint, children }: Props) {
  return (
    <label className="checkbox">
      <input
        ref={(input) => {
          if (input) input.indeterminate = partial;
        }}
        type="checkbox"
        checked={checked}
        disabled={disabled}
        aria-label={label}
        onChange={(event) => {
          // The browser takes the dash away with every press, also with one that changes nothing.
          event.target.indeterminate = partial;
          onChange(event.target.checked);
        }}
      />
      {children}
      {hint && <span className="checkbox-hint note ellipsis">{hint}</span>}
    </label>
  );
}
