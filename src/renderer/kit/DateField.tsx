import { type ReactNode, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { readDate, writtenDate } from "../../domain/utils/readDate.ts";
import { Field, TextInput } from "./controls/Field.tsx";
import { Icon } from "./Icon.tsx";
import "./DateField.css";

const PAST = "Этот день уже прошёл";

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
  const [readError, setReadError] = useState<string | null>(null);
  const field = useRef<HTMLInputElement>(null);
  const calendar = useRef<HTMLInputElement>(null);
  /** The steps of Ctrl+Z belong to the text that was typed, and would add it to the date that was read from it. */
  const isRewritten = useRef(false);

  const text = typed ?? writtenDate(value);
  const isPast = (day: string) => day !== "" && day < min;
  // A value may have waited in an unsaved form for days.
  const error = typed === null && isPast(value) ? PAST : readError;
  // Holds the form back.
  useEffect(() => field.current?.setCustomValidity(error ?? ""), [error]);

  function read(text: string) {
    const date = readDate(text, { withTime, stored: value });
    return "value" in date && isPast(date.value) ? { error: PAST } : date;
  }

  function take(text: string) {
    const date = read(text);
    if ("error" in date) return setReadError(date.error);
    isRewritten.current = text !== writtenDate(date.value);
    setTyped(null);
    setReadError(null);
    onChange(date.value);
  }

  function openCalendar() {
    // There one goes on: with the time, or with Enter.
    field.current?.focus();
    if (!calendar.current) return;
    if (typed !== null) take(typed);
    const date = read(text);
    // Nothing happens when the day that it marks is chosen.
    calendar.current.value = "value" in date ? date.value.slice(0, 10) : "";
    calendar.current.showPicker();
  }

  return (
    <Field label={label} hint={hint} error={error}>
      <span className="input-with-button date-field">
        <TextInput
          ref={field}
          placeholder={withTime ? "дд.мм.гггг чч:мм" : "дд.мм.гггг"}
          value={text}
          onChange={({ target, nativeEvent }) => {
            const isStep = (nativeEvent as InputEvent).inputType?.startsWith("history");
            if (isStep && isRewritten.current) return;
            isRewritten.current = false;
            setTyped(target.value);
            setReadError(null);
          }}
          onKeyDown={(event) => {
            if (event.altKey && event.key === "ArrowDown") {
              event.preventDefault();
              openCalendar();
            } else if (event.key === "Enter" && typed !== null) {
              // One sees first how it was read.
              event.preventDefault();
              take(typed);
            }
          }}
          onBlur={({ target }) => {
            // Whoever looks the date up in another window goes on typing afterwards.
            if (typed !== null && document.activeElement !== target) take(typed);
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
              take(day);
            });
            // What is typed next is the time.
            field.current?.setSelectionRange(day.length + 1, field.current.value.length);
          }}
        />
        <button
          type="button"
          aria-label="Открыть календарь"
          title="Открыть календарь (Alt+↓)"
          // Tab leads on to what comes after the date.
          tabIndex={-1}
          onClick={openCalendar}
        >
          <Icon name="calendar" size={16} />
        </button>
      </span>
    </Field>
  );
}
