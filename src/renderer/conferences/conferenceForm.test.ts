/*
 * Checks the way from a stored conference to the form's values and on to the fields that are sent.
 * The first test guards against sending changes that nobody made; the second follows the
 * repetition and its weekdays through changes of kind, day and start.
 */
import { expect, test } from "vitest";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { changedFields } from "../kit/hooks/useRowEdit.ts";
import {
  conferenceFields,
  conferenceValues,
  shownDays,
  untouchedFields,
  withDayToggled,
  withKind,
} from "./conferenceForm.ts";

/**
 * Full of things the form loses: spaces around the description, 30 seconds in the start, a
 * duration of 0 that becomes empty, and a monthly rule on the first Monday.
 */
const CONFERENCE: ConferenceRow = {
  id: 7,
  uuid: "7",
  server_id: 7,
  created_at: "2027-03-01T08:00:00Z",
  updated_at: "2027-03-01T08:00:00Z",
  deleted_at: null,
  sync_state: "synced",
  title: "Планёрка",
  description: " С пробелом ",
  conference_type: "scheduled",
  bbb_server_id: 1,
  recording_mode: "possible",
  status: "upcoming",
  access_level: "link",
  scheduled_at: "2027-03-01T09:00:30.000Z",
  duration_minutes: 0,
  guest_link_hash: null,
  moderator_link_hash: null,
  moderator_ids: null,
  recurrence_rule: "FREQ=MONTHLY;BYDAY=1MO",
  max_participants: null,
  welcome_message: null,
  guest_password: "весна",
  watcher_ids: null,
  moderators_info: null,
  watchers_info: null,
  notify_on_start: null,
};

test("what nobody touched is not sent, however little of it the form can show", () => {
  const values = conferenceValues(CONFERENCE);
  // Both sides have gone through the form, so its losses cancel out. Compared with the row itself,
  // the duration alone would differ, null against 0.
  const changed = (form: typeof values) => changedFields(conferenceFields(form), untouchedFields(CONFERENCE));
  expect(changed(values)).toEqual({});

  const edited = { ...values, access: "group_members" as const, minutes: "45", description: "" };
  expect(changed(edited)).toEqual({
    access_level: "group_members",
    duration_minutes: 45,
    description: null,
  });
});

test("a repetition begins on the weekday of the start, and ends when the conference takes place once", () => {
  // A Sunday.
  const first = { ...conferenceValues(null), title: "Обход", start: "2027-03-07T10:00", minutes: "0" };
  // Sunday is day 0 of a date, so the lookup takes index -1, which `at` reads as the last weekday,
  // SU.
  const weekly = withKind(first, "recurring");
  expect(conferenceFields(weekly)).toMatchObject({
    conference_type: "scheduled",
    recurrence_rule: "FREQ=WEEKLY;BYDAY=SU",
    duration_minutes: 0,
  });
  // Becoming permanent changes only the type and keeps the weekly rule; "once" resets the
  // repetition, and the rule becomes null.
  expect(conferenceFields(withKind(weekly, "persistent")).recurrence_rule).toBe("FREQ=WEEKLY;BYDAY=SU");
  expect(conferenceFields(withKind(weekly, "once")).recurrence_rule).toBeNull();

  const undated = withKind(conferenceValues(null), "recurring");
  expect(shownDays(undated)).toEqual([]);
  // Toggling a day makes the list explicit: the start on a Tuesday no longer counts.
  const onMondays = withDayToggled(undated, "MO");
  expect(shownDays({ ...onMondays, start: "2027-03-16T10:00" })).toEqual(["MO"]);

  const thursday = { ...undated, start: "2027-03-11T10:00" };
  expect(shownDays(thursday)).toEqual(["TH"]);
  // The toggle begins with the days shown, so the Thursday derived from the start is kept beside
  // FR, even when the start moves to Saturday.
  const twice = withDayToggled(thursday, "FR");
  expect(shownDays({ ...twice, start: "2027-03-13T10:00" })).toEqual(["TH", "FR"]);
});
