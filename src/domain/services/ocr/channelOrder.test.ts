import { expect, test } from "vitest";
import { probeChannelOrder } from "./channelOrder.ts";

test.each([
  { codec: "red first", bitmap: [255, 0, 0, 255, 0, 0, 255, 255], order: { rIdx: 0, gIdx: 1, bIdx: 2 } },
  { codec: "blue first", bitmap: [0, 0, 255, 255, 255, 0, 0, 255], order: { rIdx: 2, gIdx: 1, bIdx: 0 } },
  { codec: "alpha first", bitmap: [255, 255, 0, 0, 255, 0, 0, 255], order: { rIdx: 1, gIdx: 2, bIdx: 3 } },
  { codec: "without colours", bitmap: [255, 255, 255, 255, 0, 0, 0, 255], order: null },
])("a codec $codec", ({ bitmap, order }) => {
  expect(probeChannelOrder(Uint8Array.from(bitmap))).toEqual(order);
});
