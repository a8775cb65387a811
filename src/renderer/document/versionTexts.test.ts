/*
 * Checks the wording of version reasons and refused actions, above all which source wins.
 */
import { expect, test } from "vitest";
import { versionActionErrorText, versionReasonLabel } from "./versionTexts.ts";

// The round in the detail goes before the one in the code, so 3 beats 7. The file ending is
// matched in any case, and an unknown code comes back unchanged.
test.each([
  { reason: "after_edit_round_7", label: "После раунда правки 7" },
  { reason: "after_edit_round_7", detail: { round: 3 }, label: "После раунда правки 3" },
  { reason: "before_reupload", filename: "приказ.TXT", label: "Перед правкой текста в файле" },
  { reason: "before_reupload", filename: "приказ.pdf", label: "Перед заменой файла" },
  { reason: "after_restore", label: "Восстановлено из v—" },
  { reason: "imported", label: "imported" },
])("$reason of $filename: $label", ({ reason, detail = null, filename = null, label }) => {
  expect(versionReasonLabel({ reason, detail }, filename)).toBe(label);
});

// The pattern is sought in the cause; the network error matches none, so the outer message is
// shown.
test.each([
  { original: "Client 409: Document is being processed", text: /^Документ ещё обрабатывается/ },
  { original: "Client 400: Нельзя удалить версию текущего состояния", text: /^Эта версия совпадает/ },
  { original: "Network error: fetch failed", text: /^Нет соединения$/ },
])("a refusal is told in words of its own: $original", ({ original, text }) => {
  const error = new Error("Нет соединения", { cause: new Error(original) });
  expect(versionActionErrorText(error)).toMatch(text);
});
