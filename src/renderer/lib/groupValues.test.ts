import { expect, test, vi } from "vitest";
import { removeRowDrafts } from "./groupValues.ts";

test("a restore takes only what was being written about the rows that it replaced", () => {
  const stored: Record<string, string> = Object.create({
    removeItem(key: string) {
      delete stored[key];
    },
  });
  vi.stubGlobal("localStorage", stored);
  const staying = [
    "form-draft:sales:1:article:7",
    "chat-draft:sales.ru:1:hero",
    "form-draft:sales.ru:1:tag:new",
  ];
  const going = [
    "form-draft:sales.ru:1:article:7",
    "asked-draft:sales.ru:main:1:d5",
    "form-draft:Dunmara:1:tag:7",
  ];
  for (const key of [...staying, ...going]) stored[key] = "Текст";

  removeRowDrafts(["salesru", "dunmara"]);
  expect(Object.keys(stored)).toEqual(staying);
});
