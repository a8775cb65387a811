import { type KeyboardEvent, useId } from "react";
import { useFieldGroup } from "./Field.tsx";
import { RadioCard } from "./RadioCard.tsx";
import "./RadioCards.css";

type Props<Value> = {
  options: readonly { value: Value; label: string; hint?: string; disabled?: boolean }[];
  value: Value | null;
  onChange: (value: Value) => void;
  /** The accessible name outside a `Field`. */
  label?: string;
  /** In one frame, one under the other: for choices that need a sentence each. */
  stacked?: boolean;
  /** For choices that reach other people at once: arrows only lead to an option. */
  chosenBySpace?: boolean;
};

const STEPS: Record<string, number> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

/** A choice whose options explain themselves. */
export function RadioCards<Value extends string | number>({
  options,
  value,
  onChange,
  label,
  stacked = false,
  chosenBySpace = false,
}: Props<Value>) {
  // The same choice may be open in several tabs of the window, and each needs radio buttons of its own.
  const name = useId();
  return (
    <div
      className={stacked ? "radio-cards stacked" : "radio-cards"}
      role="radiogroup"
      onKeyDown={chosenBySpace ? leadOn : undefined}
      {...useFieldGroup(label)}
    >
      {options.map(({ value: choice, ...card }) => (
        <RadioCard
          key={choice}
          name={name}
          {...card}
          selected={choice === value}
          onSelect={() => onChange(choice)}
        />
      ))}
    </div>
  );
}

function leadOn(event: KeyboardEvent<HTMLElement>) {
  const step = STEPS[event.key];
  if (!step || !(event.target instanceof HTMLInputElement)) return;
  event.preventDefault();
  const buttons = [...event.currentTarget.querySelectorAll("input")];
  const current = buttons.indexOf(event.target);
  buttons.at((current + step) % buttons.length)?.focus();
}
