import { type ComponentProps, type KeyboardEvent, useRef, useState } from "react";
import { TextInput } from "./Field.tsx";
import "./DateInput.css";

type Props = Omit<ComponentProps<"input">, "type" | "value" | "max" | "onChange"> & {
  type: "date" | "datetime-local";
  value: string;
  onChange: (value: string) => void;
};

/** Else the year takes six digits, and the first of the time are lost in it. */
const LAST = { date: "9999-12-31", "datetime-local": "9999-12-31T23:59" };

/** The parts of such a field, in the order of the browser's language. */
const PARTS = new Intl.DateTimeFormat(undefined, { dateStyle: "short", timeStyle: "short" })
  .formatToParts()
  .map(({ type }) => type)
  .filter((type) => type !== "literal");

/** Takes a day, or a day and a time, as people type them: "5.1.27 10:00" is in this century. */
export function DateInput({ type, value, onChange, ...props }: Props) {
  /** Stands until the field is left: more digits of the year may follow. */
  const [typed, setTyped] = useState<string | null>(null);
  // A field that is disabled loses the focus, and hears nothing of it.
  if (props.disabled && typed !== null) setTyped(null);
  /** What was typed since somebody has come into the field, and the time that it held then. */
  const keys = useRef({ text: "", time: "" });

  function takeKey(event: KeyboardEvent<HTMLInputElement>) {
    const { key, currentTarget: field } = event;
    const { text, time } = keys.current;
    if (key.length > 1) return;
    // It would open the browser's calendar, which swallows the rest.
    if (key === " " && text) event.preventDefault();
    // The browser leads on by itself only where no further digit fits: to it "5.1.2027" is the twelfth month.
    if (/\d$/.test(text) && /[ .,:/-]/.test(key)) {
      const count = text.match(/20\d\d|\d\d?/g)?.length ?? 0;
      // A click may have led to the hours, and the first to be typed are those.
      const isInDate = key !== ":" && timeIn(field) === time;
      const hasNext = count < (type === "date" ? 3 : PARTS.length);
      if (hasNext && (count > 2 || isInDate)) focusPart(field, count);
    }
    keys.current.text = text + key;
  }

  const beginAnew = ({ currentTarget }: { currentTarget: HTMLInputElement }) => {
    keys.current = { text: "", time: timeIn(currentTarget) };
  };
  return (
    <TextInput
      {...props}
      type={type}
      max={LAST[type]}
      value={typed ?? value}
      onChange={({ target }) => {
        setTyped(target.value);
        onChange(target.value.replace(/^00/, "20"));
      }}
      onFocus={beginAnew}
      onClick={beginAnew}
      onKeyDown={takeKey}
      onBlur={() => setTyped(null)}
    />
  );
}

const timeIn = ({ value }: HTMLInputElement) => value.slice("2027-01-05".length);

/** The browser lets nobody choose a part, but gives the focus to the first that is visible. */
function focusPart(field: HTMLInputElement, index: number) {
  const before = PARTS.slice(0, index).map((part) => `past-${part}`);
  field.classList.add(...before);
  field.blur();
  field.focus();
  field.classList.remove(...before);
}
