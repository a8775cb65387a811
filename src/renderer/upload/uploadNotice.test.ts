/*
 * Checks the notice shown after an upload: refused files go unmentioned, queued ones are counted
 * apart from sent ones, and null comes when nothing went well.
 */
import { expect, test } from "vitest";
import { uploadNotice } from "./uploadNotice.ts";

const sent = { name: "Счёт.pdf", ok: true, serverId: 7 } as const;
const queued = { name: "Счёт.pdf", ok: true, queued: true } as const;
const refused = { name: "Счёт.pdf", ok: false, error: "нет прав" } as const;

// In the mixed case three of four results are ok and one of those is queued, so 3 - 1 = 2 count as
// uploaded.
test.each([
  { results: [refused], notice: null },
  {
    results: Array(21).fill(sent),
    notice: "Загружено: 21 документ. ИИ обрабатывает их в фоне.",
  },
  {
    results: [sent, queued, refused, sent],
    notice: "Загружено: 2 документов. ИИ обрабатывает их в фоне. Отправятся при появлении сети: 1.",
  },
])("the notice reads: $notice", ({ results, notice }) => {
  expect(uploadNotice(results)).toBe(notice);
});
