/*
 * Checks how stored JSON columns become a list of people: moderators and watchers are merged
 * without repeats, and bare ids step in where the detailed lists yield nobody.
 */
import { expect, test } from "vitest";
import { avatarStack, conferenceMembers, conferenceMembersOf } from "./conferenceMembers.ts";

const anna = { id: 1, name: "Анна Иванова", email: "anna@example.org" };
const boris = { id: 2, name: "", email: "boris@example.org" };

/**
 * Anna has both parts, and the last watcher has no id, so that entry is dropped.
 */
const conference = {
  moderators_info: JSON.stringify([anna]),
  watchers_info: JSON.stringify([boris, anna, { name: "Без номера" }]),
  moderator_ids: "[1]",
  watcher_ids: "[2,1]",
};

test("people stand in the row once, however many parts they have", () => {
  // Anna, Boris, 3 and 4 make four; the default limit of three leaves one over.
  const { shown, more, total } = avatarStack([...conferenceMembers(conference), { id: 3 }, { id: 4 }]);
  expect(shown.map(({ title, initials }) => [title, initials])).toEqual([
    ["Анна Иванова (anna@example.org)", "АИ"],
    ["(boris@example.org)", "BE"],
    ["Пользователь №3", "?"],
  ]);
  expect({ more, total }).toEqual({ more: 1, total: 4 });
});

test("whom the server has only numbered is a member, too", () => {
  // An empty list and broken JSON both lead to the ids.
  const listed = { ...conference, moderators_info: "[]", watchers_info: "{" };
  expect(conferenceMembers(listed)).toEqual([{ id: 1 }, { id: 2 }]);
  // By parts, user 1 stays in both lists, and the watchers keep their stored order.
  expect(conferenceMembersOf(listed)).toEqual({ moderators: [{ id: 1 }], watchers: [{ id: 2 }, { id: 1 }] });
});
