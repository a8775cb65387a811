/*
 * Checks how parseGroupInput tells a link from a short name and from neither.
 */
import { expect, test } from "vitest";
import { parseGroupInput } from "./parseGroupInput.ts";

// A missing scheme becomes https, a typed one keeps its letter case. With "/docs" before "/g/" the
// text is no group link, and its slashes rule out a short name.
test.each([
  ["https://korvan.example/g/sales/login?x=1", "https://korvan.example", "sales"],
  [" korvan.example:8443/g/Sales-2 ", "https://korvan.example:8443", "Sales-2"],
  ["HTTP://korvan.example/G/sales", "HTTP://korvan.example", "sales"],
  ["sales_2", null, "sales_2"],
  ["korvan.example/docs/g/sales", null, null],
  ["отдел продаж", null, null],
  ["", null, null],
])("%j names the server %j and the group %j", (text, baseUrl, shortName) => {
  expect(parseGroupInput(text)).toEqual({ baseUrl, shortName });
});
