/*
 * Checks which background tabs a push concerns, using one fixed set of tabs and a push of each
 * category. Tabs that report an open entity are matched by it, the others by the name of their
 * view.
 */
import { expect, test } from "vitest";
import { parsePushPayload } from "../../domain/utils/parsePushPayload.ts";
import { newTab } from "../tabs/model.ts";
import { type OpenEntityReport, tabsForPush } from "./tabsForPush.ts";

const views = {
  active: "dialogs",
  dialog7: "dialogs",
  dialog8: "dialogs",
  dialogs: "dialogs",
  documents: "documents",
  document5: "document",
  conferences: "conferences",
  conference5: "conference",
} as const;
/**
 * The tabs dialogs and documents are left out on purpose, so they take the branch that goes by
 * view. The empty id stands for the conference list.
 */
const entities: Record<string, OpenEntityReport> = {
  active: { kind: "chat", id: "7" },
  dialog7: { kind: "chat", id: "7" },
  dialog8: { kind: "chat", id: "8" },
  document5: { kind: "document", id: "5" },
  conferences: { kind: "conference", id: "" },
  conference5: { kind: "conference", id: "5" },
};

test.each([
  { push: { category: "chat", dialogId: 7 }, concerned: ["dialog7", "dialogs"] },
  { push: { category: "documents", documentId: 5 }, concerned: ["documents", "document5"] },
  { push: { category: "conferences", conferenceId: "5" }, concerned: ["conferences", "conference5"] },
  { push: { category: "shared_access" }, concerned: [] },
])("$push concerns $concerned", ({ push, concerned }) => {
  // The id comes after the spread so that it replaces the one from newTab and matches the keys of
  // entities.
  const tabs = Object.entries(views).map(([id, name]) => ({ ...newTab({ view: { name } }), id }));
  const payload = parsePushPayload(JSON.stringify({ message: "Новое", ...push }));

  // The active tab shows dialog 7 just as dialog7 does, yet must be missing from the result.
  const ids =
    payload && tabsForPush(payload, { tabs, activeTabId: "active" }, new Map(Object.entries(entities)));
  expect(ids).toEqual(concerned);
});
