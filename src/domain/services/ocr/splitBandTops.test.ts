/*
 * Runs splitBandTops on two drawn pictures, both 46 rows high, so that only the six white rows
 * between two inked blocks can make the difference.
 */
import { expect, test } from "vitest";
import { splitBandTops } from "./splitBandTops.ts";

const WIDTH = 20;

/** Rows of a picture that are either inked or white. */
const picture = (...rows: [count: number, gray: number][]) =>
  Uint8Array.from(rows.flatMap(([count, gray]) => Array<number>(count * WIDTH).fill(gray)));

test.each([
  { content: "two lines", gray: picture([4, 255], [16, 0], [6, 255], [16, 0], [4, 255]), bands: 2 },
  { content: "one high line", gray: picture([4, 255], [38, 0], [4, 255]), bands: 1 },
])("$content within one box", ({ gray, bands }) => {
  const height = gray.length / WIDTH;
  const found = splitBandTops(gray, WIDTH, height);

  expect(found).toHaveLength(bands);
  // The bands reach the picture's edges: white margins are not cropped.
  expect([found.at(0)?.top, found.at(-1)?.bottom]).toEqual([0, height]);
});
