import { type ReactNode, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { readDate, writtenDate } from "../../domain/utils/readDate.ts";
import { Field, TextInput } from "./controls/Field.tsx";
import { Icon } from "./Icon.tsx";
import "./DateField.css";

type Props = {
  label: string;
  hint?: ReactNode;
  withTime?: boolean;
  /** The first day that can be chosen. */
  min?: string;
  /** As a browser's own field has it: 2027-01-05 or 2027-01-05T10:00, "" for none. */
  value: string;
  onChange: (value: string) => void;
};

/** Takes a date as people write it, once they have left it or pressed Enter, or from the browser's calendar. */
export function DateField({ label, hint, withTime = false, min = "", value, onChange }: Props) {
  /** Null while the field shows its value. */
  const [typed, setTyped] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const field = useRef<HTMLInputElement>(null);
  const calendar = useRef<HTMLInputElement>(null);

  // Holds the form back.
  useEffect(() => field.current?.setCustomValidity(error ?? ""), [error]);

  function take(value: string) {
    setTyped(null);
    setError(null);
    onChange(value);
  }

  function read(text: string) {
    const date = readDate(text, { withTime, stored: value });
    if ("error" in date) setError(date.error);
    else if (date.value && date.value < min) setError("Этот день уже прошёл");
    else take(date.value);
  }

  return (
    <Field label={label} hint={hint} error={error}>
      <span className="input-with-button date-field">
        <TextInput
          ref={field}
          placeholder={withTime ? "дд.мм.гггг чч:мм" : "дд.мм.гггг"}
          value={typed ?? writtenDate(value)}
          onChange={({ target }) => {
            setTyped(target.value);
            setError(null);
          }}
          onKeyDown={(event) => {
            if (event.key !== "Enter" || typed === null) return;
            // One sees first how it was read.
            event.preventDefault();
            read(typed);
          }}
          onBlur={({ target }) => {
            // Whoever looks the date up in another window goes on typing afterwards.
            if (typed !== null && document.activeElement !== target) read(typed);
          }}
          onInvalid={(event) => {
            event.preventDefault();
            event.currentTarget.focus();
          }}
        />
        <input
          ref={calendar}
          type="date"
          tabIndex={-1}
          aria-hidden="true"
          min={min}
          onChange={({ target }) => {
            const day = writtenDate(target.value);
            flushSync(() => {
              setTyped(`${day} `);
              read(day);
            });
            // What is typed next is the time.
            field.current?.setSelectionRange(day.length + 1, field.current.value.length);
          }}
        />
        <button
          type="button"
          aria-label="Открыть календарь"
          title="Открыть календарь"
          onClick={() => {
            // There one goes on: with the time, or with Enter.
            field.current?.focus();
            if (!calendar.current) return;
            calendar.current.value = value.slice(0, 10);
            calendar.current.showPicker();
          }}
        >
          <Icon name="calendar" size={16} />
        </button>
      </span>
    </Field>
  );
}
