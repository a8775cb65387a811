/*
 * Draws a black line of known slope on a white page, levels it and takes a frame on the level line
 * back to the page.
 */
import { expect, test } from "vitest";
import { levelPage } from "./levelPage.ts";

test("a slanting line becomes level, and a frame on it is found back on the page", () => {
  const page = { width: 100, height: 40, rgb: new Uint8Array(100 * 40 * 3).fill(255) };
  const lineY = (x: number) => 20 + Math.round(0.1 * (x - 50));
  for (let x = 0; x < page.width; x++)
    page.rgb.fill(0, (lineY(x) * page.width + x) * 3, (lineY(x) * page.width + x + 1) * 3);

  const { level, frameOnPage } = levelPage(page, 0.1);

  const rowBytes = level.width * 3;
  // The line starts in column 0, so the first black byte opens its row and the division gives a
  // whole number: 20 plus the margin of 5.
  const y = level.rgb.indexOf(0) / rowBytes;
  expect(level.rgb.subarray(y * rowBytes, (y + 1) * rowBytes).every((value) => value === 0)).toBe(true);
  expect(frameOnPage({ x: 80, y, width: 10, height: 1 })).toEqual({
    x: 80,
    y: lineY(85),
    width: 10,
    height: 1,
  });
});
