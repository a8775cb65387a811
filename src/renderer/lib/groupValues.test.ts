import { expect, test, vi } from "vitest";
import { removeRowDrafts, removeValuesOfOthers } from "./groupValues.ts";

function startStore() {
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

  removeRowDrafts(["salesru", "dunmara"]);
  expect(Object.keys(stored)).toEqual(staying);
  const ofNewArticle = JSON.parse(stored["form-draft:sales.ru:1:article:new"] ?? "");
  expect(ofNewArticle).toEqual({ ...draft, choices: { status: "draft", tagIds: null } });
});

const anna = { short_name: "sales", added_at: "2026-11-02", email: "anna@example.org", user_id_on_server: 1 };

test.each([
  { next: "the user whose id was learned", change: { user_id_on_server: 7 }, stays: true },
  {
    next: "the same user, connected again",
    change: { added_at: "2026-12-01", email: "a@b.ru" },
    stays: true,
  },
  { next: "another user", change: { added_at: "2026-12-01", user_id_on_server: 2 }, stays: false },
])("what was being written stays for $next: $stays", ({ change, stays }) => {
  const stored = startStore();
  stored["chat-draft:sales:main:1:hero"] = "Текст";
  removeValuesOfOthers([anna]);
  expect(stored).toHaveProperty(["chat-draft:sales:main:1:hero"]);
  removeValuesOfOthers([{ ...anna, ...change }]);
  expect("chat-draft:sales:main:1:hero" in stored).toBe(stays);
});
