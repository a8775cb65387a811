/*
 * Checks which stored drafts `removeRowDrafts` deletes, keeps or trims.
 */
import { expect, test, vi } from "vitest";
import { removeRowDrafts } from "./groupValues.ts";

function startStore() {
  // The methods sit on the prototype, so `Object.keys` lists just the stored entries.
  const stored: Record<string, string> = Object.create({
    getItem: (key: string) => stored[key],
    setItem(key: string, value: string) {
      stored[key] = value;
    },
    removeItem(key: string) {
      delete stored[key];
    },
  });
  vi.stubGlobal("localStorage", stored);
  return stored;
}

test("a restore takes only what was being written about the rows that it replaced", () => {
  const stored = startStore();
  const staying = [
    "form-draft:sales:1:article:7",
    "chat-draft:sales.ru:1:hero",
    "form-draft:sales.ru:1:article:new",
  ];
  const going = [
    "form-draft:sales.ru:1:article:7",
    "asked-draft:sales.ru:main:1:d5",
    "form-draft:Dunmara:1:tag:7",
  ];
  const draft = { title: { typed: "Отпуска", over: 0 }, choices: { status: "draft", tagIds: [3] } };
  for (const key of [...staying, ...going]) stored[key] = JSON.stringify(draft);

  // The groups are given without the dot and in lower case, yet must match "sales.ru" and
  // "Dunmara", and not "sales".
  removeRowDrafts(["salesru", "dunmara"]);
  expect(Object.keys(stored)).toEqual(staying);
  // The draft of a new article survives, but its `tagIds` become null, since those numbers point
  // to replaced rows.
  const ofNewArticle = JSON.parse(stored["form-draft:sales.ru:1:article:new"] ?? "");
  expect(ofNewArticle).toEqual({ ...draft, choices: { status: "draft", tagIds: null } });
});
