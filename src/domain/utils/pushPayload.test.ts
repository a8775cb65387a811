/*
 * Follows a push message through three functions: parsePushPayload reads the body,
 * deeplinkFromPayload finds the link to open, and hashPayload makes a key. The cases name only the
 * fields that differ from a shared empty payload.
 */
import { expect, test } from "vitest";
import { deeplinkFromPayload } from "./deeplinkFromPayload.ts";
import { hashPayload } from "./hashPayload.ts";
import { type NotificationPayload, parsePushPayload } from "./parsePushPayload.ts";

const NOTHING: NotificationPayload = {
  title: "Korvan",
  message: "",
  click: null,
  tags: [],
  priority: 3,
  category: null,
  dialogId: null,
  documentId: null,
  conferenceId: null,
  group: null,
};

// A body that begins with a brace but isn't JSON becomes the message itself. The priority "5" is a
// text, so the default 3 stands, while an empty documentId stays, as ids are checked by type
// alone. An array has neither title nor message, and an id without them isn't enough.
test.each([
  { body: "  Готово \n", says: { message: "Готово" } },
  { body: "{не данные}", says: { message: "{не данные}" } },
  { body: '{"title":"Отчёт"}', says: { title: "Отчёт" } },
  { body: { message: "а", priority: 4.5, dialogId: 0 }, says: { message: "а", priority: 4.5, dialogId: 0 } },
  {
    body: { message: "а", priority: "5", category: "", group: "", documentId: "" },
    says: { message: "а", documentId: "" },
  },
  { body: " ", says: null },
  { body: null, says: null },
  { body: 7, says: null },
  { body: ["а"], says: null },
  { body: { title: "", message: "", dialogId: 5 }, says: null },
])("the body $body says $says", ({ body, says }) => {
  // Null passes through; otherwise every field that a case leaves out must have its default.
  expect(parsePushPayload(body)).toEqual(says && { ...NOTHING, ...says });
});

// The dialogue goes before the document and the document before the conference, and an id of 0
// still counts. A click that already names a group keeps it, but one after "#" doesn't count, so
// the group of the payload is added. A click to an address not accepted gives way to the ids, or
// to null without them.
test.each([
  { payload: { dialogId: 12, documentId: 5, group: "a b" }, link: "korvan://chat?dialogId=12&group=a%20b" },
  { payload: { documentId: 5, conferenceId: 7, group: "sales" }, link: "korvan://documents?group=sales" },
  { payload: { conferenceId: 0, click: "https://korvan.example" }, link: "korvan://conference?id=0" },
  {
    payload: { click: "korvan://chat?dialogId=1&group=other", group: "sales" },
    link: "korvan://chat?dialogId=1&group=other",
  },
  {
    payload: { click: "korvan://chat?dialogId=5#&group=other", group: "sales" },
    link: "korvan://chat?dialogId=5&group=sales",
  },
  {
    payload: { click: "korvan://conference?h=abcdef&k=guest", group: "sales" },
    link: "korvan://conference?h=abcdef&k=guest",
  },
  { payload: { click: "korvan://connect?g=https%3A%2F%2Fevil.example" }, link: null },
  { payload: { click: "korvan://g/evil", dialogId: 12 }, link: "korvan://chat?dialogId=12" },
  { payload: { group: "sales", message: "а" }, link: null },
])("$payload leads to $link", ({ payload, link }) => {
  expect(deeplinkFromPayload({ ...NOTHING, ...payload })).toBe(link);
});

// Worked out beforehand with exact integers, rounded where a double rounds.
test.each([
  { payload: {}, key: "18nt4oa" },
  { payload: { category: "chat", dialogId: 12, message: "Ответ готов 🎉" }, key: "kab7g0" },
  { payload: { category: "chat", dialogId: 12, message: "Ответ готов 🎉", group: "sales" }, key: "1wqnggg" },
])("stored keys still fit $payload", ({ payload, key }) => {
  // The last two cases differ only in the group, so it has to be part of the key. Another way of
  // making keys would no longer match those already stored.
  expect(hashPayload({ ...NOTHING, ...payload })).toBe(key);
});
