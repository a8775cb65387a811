/*
 * Checks that texts are escaped in dialog pages and their data addresses.
 */
import { expect, test } from "vitest";
import { escapeHtml, leaveConfirmUrl, roomNoticeUrl } from "./roomPages.ts";

test("what a page shows cannot become part of it", () => {
  expect(escapeHtml(`Отчёт <итог> & "план" 'Б'`)).toBe(
    "Отчёт &lt;итог&gt; &amp; &quot;план&quot; &#39;Б&#39;",
  );
  expect(escapeHtml(null)).toBe("");
  // A raw # would start the fragment and cut the page off there, so it must be percent-encoded.
  expect(roomNoticeUrl("100 % #1 <b>", "")).toMatch(/^data:text\/html;charset=utf-8,[\w%.!~*'()-]+$/);
});

test("a button answers with its own word", () => {
  expect(decodeURIComponent(leaveConfirmUrl())).toContain(`onclick='__korvanRoomDialog("stay")'`);
});
