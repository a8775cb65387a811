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

/** What fits into each part of a value, in its order: where no further digit does, the browser leads on by itself. */
const DIGITS: Partial<Record<string, string>> = {
  year: "\\d{1,4}",
  month: "[01]?\\d",
  day: "[0-3]?\\d",
  hour: "[0-2]?\\d",
  minute: "[0-5]?\\d",
};

/** The same in the order of the browser's language. */
const PARTS = new Intl.DateTimeFormat(undefined, { dateStyle: "short", timeStyle: "short" })
  .formatToParts()
  .map(({ type }) => type)
  .filter((type) => type in DIGITS);

const HOURS = PARTS.indexOf("hour");

/** Takes a day, or a day and a time, as people type them: "5.1.27 10:00" is in this century. */
export function DateInput({ type, value, onChange, ...props }: Props) {
  /** Stands until the field is left: more digits of the year may follow. */
  const [typed, setTyped] = useState<string | null>(null);
  /** What was typed since somebody has come into one of the parts, and the value that it was typed over. */
  const keys = useRef<{ text: string; over: string | null }>({ text: "", over: "" });

  function takeKey(event: KeyboardEvent<HTMLInputElement>) {
    const { key, currentTarget: field } = event;
    const { text, over } = keys.current;
    // Then only the value tells which part was meant.
    if (/^(Tab|Arrow|Backspace|Delete)/.test(key)) keys.current = { text: "", over: field.value || null };
    if (key.length > 1) return;
    // It would open the browser's calendar, which swallows the rest.
    if (key === " " && text) event.preventDefault();
    // The browser leads on by itself only where no further digit fits: to it "5.1.2027" is the twelfth month.
    if (/\d$/.test(text) && /[ .,:/-]/.test(key)) {
      const next = partAfter(text, over, field.value) ?? (key === " " ? HOURS : PARTS.length);
      if (next < (type === "date" ? HOURS : PARTS.length)) focusPart(field, next);
    }
    keys.current = { text: text + key, over };
  }

  const beginAnew = ({ currentTarget }: { currentTarget: HTMLInputElement }) => {
    keys.current = { text: "", over: currentTarget.value };
  };
  return (
    <TextInput
      {...props}
      type={type}
      max={LAST[type]}
      value={typed ?? value}
      onChange={({ target }) => {
        // "20" may begin a year, "27" is one. Written while another part is typed, it would cut that off.
        const isYearTyped = target.value.slice(4) === (typed ?? value).slice(4);
        const isYearWhole = isYearTyped && /^00(2[2-9]|[3-9])/.test(target.value);
        setTyped(isYearWhole ? null : target.value);
        onChange(target.value.replace(/^00/, "20"));
      }}
      onFocus={beginAnew}
      onClick={beginAnew}
      onKeyDown={takeKey}
      onBlur={() => setTyped(null)}
    />
  );
}

/**
 * The part that follows on `text`, as an index of `PARTS`. A click may have led into any of them: it was typed from the one
 * on from where it makes of the old value the new one, or from the first while there is none. Null where that can't be told.
 */
function partAfter(text: string, over: string | null, value: string) {
  if (over === null) return null;
  for (const first of PARTS.keys()) {
    const shape = PARTS.slice(first).map((part) => `(?:(${DIGITS[part]})\\D*)?`);
    const typed = new RegExp(`^${shape.join("")}$`).exec(text)?.slice(1).filter(Boolean);
    if (!typed) continue;
    const expected = numbersIn(over).toSpliced(first, typed.length, ...typed.map(Number));
    const isSame = numbersIn(value).every((number, index) => {
      // A year may have two digits, and an hour belong to the afternoon.
      const turn = PARTS[index] === "hour" ? 12 : 100;
      return (number - (expected[index] ?? 0)) % turn === 0;
    });
    if (!over || !value || isSame) return first + typed.length;
  }
  return null;
}

/** In the order of `PARTS`. */
function numbersIn(value: string) {
  const numbers = value.split(/\D/).map(Number);
  return PARTS.map((part) => numbers[Object.keys(DIGITS).indexOf(part)] ?? 0);
}

/** The browser lets nobody choose a part, but gives the focus to the first that is visible. */
function focusPart(field: HTMLInputElement, index: number) {
  const before = PARTS.slice(0, index).map((part) => `past-${part}`);
  field.classList.add(...before);
  field.blur();
  field.focus();
  field.classList.remove(...before);
}
