/*
 * Draws the part of the conference form that says when it takes place: once, repeatedly or as a
 * permanent room. It holds no state: the kind is derived from the values, and each input hands a
 * complete new set of values to onChange. The saved conference is used just for limits, namely
 * which kinds can still be chosen and the earliest day on offer.
 */
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { dayOf } from "../../domain/utils/readDate.ts";
import { Chip } from "../kit/controls/Chip.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { DateField } from "../kit/DateField.tsx";
import { ConferenceScheduleKinds } from "./conferenceChoices.ts";
import {
  type ConferenceValues,
  scheduleKind,
  shownDays,
  withDayToggled,
  withKind,
  withRepeat,
} from "./conferenceForm.ts";
import { toDateTimeLocalValue } from "./conferenceTimes.ts";
import { ConferenceRepeatOptions, ConferenceWeekdays } from "./recurrenceRule.ts";
import "./ConferenceSchedule.css";

type Props = {
  /**
   * Belongs to the parent. An input shows its change when the parent passes the new values back.
   */
  values: ConferenceValues;
  /** As it was when the form opened; null for a new one. */
  conference: ConferenceRow | null;
  onChange: (values: ConferenceValues) => void;
};

/** Without "none", which is a kind of its own. */
const REPEATS = ConferenceRepeatOptions.filter((option) => "hint" in option);

/** When the conference takes place. */
export function ConferenceSchedule({ values, conference, onChange }: Props) {
  // Derived on each render instead of being stored beside the values, so the two cannot disagree.
  const kind = scheduleKind(values);
  // The server never changes a permanent room into a meeting with a date, nor back.
  const savedType = conference?.conference_type ?? null;
  // Every kind but "persistent" counts as "scheduled". With "scheduled" saved, "recurring" stays
  // open and "persistent" is disabled with a reason; with "persistent" saved it is the other way
  // round.
  const kinds = ConferenceScheduleKinds.map((option) => {
    const type = option.value === "persistent" ? "persistent" : "scheduled";
    // Null means that no type is saved yet, as with a new conference, so nothing is disabled.
    if (savedType === null || savedType === type) return option;
    return { ...option, disabled: true, title: "Такой тип нельзя выбрать для этой видеоконференции" };
  });

  const today = dayOf(new Date());
  // The first ten characters are the day: "2030-05-09T10:30" gives "2030-05-09".
  const ownDay = toDateTimeLocalValue(conference?.scheduled_at).slice(0, 10);
  // Days written as year, month and day with leading zeros sort as text in order of time:
  // "2030-05-09" is less than "2030-05-14". The check for an empty text is needed because it would
  // sort before every day, and a conference without a start would count as begun.
  const hasBegun = ownDay !== "" && ownDay < today;

  return (
    <>
      <Field label="Тип" hint={hintAbout(savedType, kind)}>
        <Segments options={kinds} value={kind} onChange={(kind) => onChange(withKind(values, kind))} />
      </Field>
      {kind === "recurring" && (
        <Field label="Как часто" hint={REPEAT_HINTS[values.repeat]}>
          <Segments
            options={REPEATS}
            value={values.repeat}
            onChange={(repeat) => onChange(withRepeat(values, repeat))}
          />
          {values.repeat === "weekly" && (
            <div className="conference-days">
              {ConferenceWeekdays.map(({ code, label }) => (
                <Chip
                  key={code}
                  selected={shownDays(values).includes(code)}
                  onClick={() => onChange(withDayToggled(values, code))}
                >
                  {label}
                </Chip>
              ))}
            </div>
          )}
          {values.repeat === "custom" && (
            <TextInput
              placeholder="FREQ=WEEKLY;INTERVAL=2"
              maxLength={255}
              value={values.customRule}
              onChange={({ target }) => onChange({ ...values, customRule: target.value })}
            />
          )}
        </Field>
      )}
      {kind !== "persistent" && (
        <div className="conference-when">
          <DateField
            label="Начало"
            hint="Дата и время первой видеоконференции"
            withTime
            // A series that has begun keeps its first day.
            min={hasBegun ? ownDay : today}
            value={values.start}
            onChange={(start) => onChange({ ...values, start })}
          />
          <Field label="Длительность (минуты)">
            <TextInput
              type="number"
              min={0}
              placeholder="например 60"
              value={values.minutes}
              onChange={({ target }) => onChange({ ...values, minutes: target.value })}
            />
          </Field>
        </div>
      )}
    </>
  );
}

/**
 * The saved type goes first, because it limits the choice whatever kind is selected now. The
 * selected kind matters just for a conference with no saved type.
 */
function hintAbout(savedType: ConferenceRow["conference_type"] | null, kind: string) {
  if (savedType === "persistent") {
    return "Постоянную видеоконференцию нельзя сделать разовой или повторяющейся — создайте новую.";
  }
  if (savedType) {
    return "Разовую можно поменять на повторяющуюся и обратно. На постоянную поменять нельзя — создайте новую.";
  }
  // Gives false for the other kinds, so that they get no hint.
  return kind === "persistent" && "Комната открыта всегда — дата и длительность не нужны.";
}

/**
 * Partial because not every way of repeating needs explaining; one that is missing here gives
 * undefined and so no hint.
 */
const REPEAT_HINTS: Partial<Record<ConferenceValues["repeat"], string>> = {
  weekly:
    "Отметьте дни недели. Если ничего не отмечено — повторяется в тот день, на который назначена видеоконференция.",
  custom:
    "Правило в формате RRULE — для особых случаев. Например, каждые две недели: FREQ=WEEKLY;INTERVAL=2.",
};
