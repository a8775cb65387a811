/*
 * Checks the texts and links made for notifications: the age in the history, the link and title of
 * a row, and the spoken sentence. The cases are tables whose rows sit at the borders between the
 * branches.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { parsePushPayload } from "../../domain/utils/parsePushPayload.ts";
import { buildPushAnnouncement } from "./buildPushAnnouncement.ts";
import { formatNotificationTime } from "./formatNotificationTime.ts";
import { describeNotification, notificationLink } from "./notificationRows.ts";

// Month 11 is December. 13:00 on the 30th is 23 hours ago and still counted in hours, though it
// was yesterday. Midnight is 36 hours ago and the first moment of yesterday; one minute earlier
// gives the date.
test.each([
  { at: new Date(2026, 11, 31, 12, 0, 30), text: "только что" },
  { at: new Date(2026, 11, 31, 11, 58, 30), text: "1 мин" },
  { at: new Date(2026, 11, 31, 7), text: "5 ч" },
  { at: new Date(2026, 11, 30, 13), text: "23 ч" },
  { at: new Date(2026, 11, 30, 0, 0), text: "Вчера" },
  { at: new Date(2026, 11, 29, 23, 59), text: "29.12.2026" },
])("at noon of the last day, $at is $text", ({ at, text }) => {
  // Only Date is faked, which is all the function reads; the real clock returns even when the
  // expectation fails.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 11, 31, 12) });
  onTestFinished(() => void vi.useRealTimers());
  expect(formatNotificationTime(at.toISOString())).toBe(text);
});

const NOTHING = {
  deeplink: null,
  dialog_id: null,
  document_id: null,
  conference_id: null,
  group_name: "sales",
};

// A link without a group gets the row's, while one that names a group keeps it. The connect link
// is passed over for the conference id. Dialog "0" counts as an id and goes before the document,
// and a group alone leads nowhere.
test.each([
  { row: { deeplink: "korvan://chat?dialogId=5" }, link: "korvan://chat?dialogId=5&group=sales" },
  { row: { deeplink: "korvan://documents?group=other" }, link: "korvan://documents?group=other" },
  {
    row: { deeplink: "korvan://connect?g=https%3A%2F%2Fevil.example", conference_id: "7" },
    link: "korvan://conference?id=7&group=sales",
  },
  { row: { dialog_id: "0", document_id: "5" }, link: "korvan://chat?dialogId=0&group=sales" },
  { row: {}, link: null },
])("a row with $row leads to $link", ({ row, link }) => {
  expect(notificationLink({ ...NOTHING, ...row })).toBe(link);
});

test("a row without a title of its own says what it is about", () => {
  expect(describeNotification({ category: "documents", title: "Korvan" }).title).toBe("Документ");
  expect(describeNotification({ category: "news", title: null }).title).toBe("Korvan");
});

const ALL = { pushVoiceSayTitle: true, pushVoiceSayType: true, pushVoiceSayGroup: true };
const GROUPS = new Map([["sales", "Отдел продаж"]]);

// In the last case the message serves as the name, so switching the title off silences it too and
// only the opening words remain.
test.each([
  {
    body: { message: "Ответ готов", category: "chat", group: "sales" },
    subject: "Отчёт",
    said: "Получено уведомление. Запрос. Отчёт. Ответ готов. Группа Отдел продаж",
  },
  { body: { message: "Ответ готов", title: "Отчёт" }, said: "Получено уведомление. Отчёт. Ответ готов" },
  {
    body: { message: "Ответ готов", group: "other" },
    said: "Получено уведомление. Ответ готов. Группа other",
  },
  { body: { message: "Ответ готов" }, switches: { pushVoiceSayTitle: false }, said: "Получено уведомление" },
])("$body is said as «$said»", ({ body, subject = "", switches, said }) => {
  const payload = parsePushPayload(body);
  expect(payload && buildPushAnnouncement({ ...ALL, ...switches }, payload, GROUPS, subject)).toBe(said);
});
