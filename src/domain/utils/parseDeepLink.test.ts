/*
 * Checks which links parseDeepLink takes, and how it reads their parameters.
 */
import { expect, test } from "vitest";
import { parseDeepLink } from "./parseDeepLink.ts";

const nowhere = { dialogId: null, id: null, group: null };

// Whatever follows "#" is dropped, even a dialogId. Of two ids the last one counts, and a name
// without "=" gives an empty text. "%E0+1" can't be decoded and stays as it is, plus sign
// included. The letter case of the scheme and of the screen matters.
test.each([
  { link: "korvan://chat/?dialogId=12", route: { ...nowhere, screen: "chat", dialogId: "12" } },
  { link: "korvan://documents#x?dialogId=5", route: { ...nowhere, screen: "documents" } },
  { link: "korvan://chat?dialogId=a+b%20c", route: { ...nowhere, screen: "chat", dialogId: "a b c" } },
  { link: "korvan://chat?dialogId=%E0+1", route: { ...nowhere, screen: "chat", dialogId: "%E0+1" } },
  {
    link: "korvan://conference?id=1&&id=2=?&group",
    route: { ...nowhere, screen: "conference", id: "2=?", group: "" },
  },
  { link: "korvan://Chat", route: null },
  { link: "KORVAN://chat", route: null },
  { link: "korvan://chat/x", route: null },
])("$link", ({ link, route }) => {
  expect(parseDeepLink(link)).toEqual(route);
});
