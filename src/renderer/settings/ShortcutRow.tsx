/*
 * Renders one list item whose state text and button follow `isOn`. The caller owns the state and
 * makes the change.
 */
import { useId } from "react";
import { Button } from "../kit/controls/Button.tsx";

type Props = {
  label: string;
  words: { on: string; off: string; turnOn: string; turnOff: string };
  isOn: boolean;
  isRunning: boolean;
  onToggle: () => void;
};

/** Something that is there or not, and the button that changes it. */
export function ShortcutRow({ label, words, isOn, isRunning, onToggle }: Props) {
  // The button says only a verb, the same in several rows; this id ties it to the row's label.
  const labelId = useId();
  return (
    <li className="shortcut">
      <span id={labelId}>{label}</span>
      <span className="shortcut-state note">{isOn ? words.on : words.off}</span>
      <Button small aria-describedby={labelId} busy={isRunning} busyLabel="Секунду…" onClick={onToggle}>
        {isOn ? words.turnOff : words.turnOn}
      </Button>
    </li>
  );
}
