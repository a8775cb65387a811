/*
 * Checks the size, the least size and the corner of a new room on various screens, then the split
 * of a window into frame and room.
 */
import { expect, test } from "vitest";
import { computeRoomBounds, computeRoomFullBounds, computeRoomViewRects } from "./roomGeometry.ts";

// At scale 1.5, 1280 by 680 would become 853 by 453, below the 1024 by 640 layout, so it is kept
// and 90 % gives 1152 by 612.
test.each([
  { area: [0, 600], scale: 1, size: [1280, 800], min: [640, 400], corner: [0, 0] },
  { area: [1920, 1040], scale: 1, size: [1500, 936], min: [640, 400], corner: [86, 56] },
  { area: [3840, 2048], scale: 2, size: [1500, 922], min: [640, 400], corner: [86, 56] },
  { area: [1280, 680], scale: 1.5, size: [1152, 612], min: [640, 400], corner: [86, 56] },
  { area: [1600, 860], scale: 1.25, size: [1152, 619], min: [640, 400], corner: [86, 56] },
  { area: [1111, 555], scale: 0.5, size: [1000, 500], min: [640, 400], corner: [86, 56] },
  { area: [600, 380], scale: 1, size: [600, 380], min: [600, 380], corner: [70, 40] },
])("a screen of $area at scale $scale: a room of $size", ({ area, scale, size, min, corner }) => {
  const [width = 0, height = 0] = area;
  const workArea = { x: 70, y: 40, width, height };
  const [minWidth, minHeight] = min;
  expect(computeRoomBounds(workArea, scale)).toEqual({
    width: size[0],
    height: size[1],
    minWidth,
    minHeight,
  });
  expect(computeRoomFullBounds(workArea, scale)).toEqual({ x: corner[0], y: corner[1] });
});

// The inset is 2 + 10 = 12 on each side: 1200 leaves 1176, while 20 would leave -4 and is held at
// 0.
test("the frame keeps its width, and a window too small for it shows nothing else", () => {
  expect(computeRoomViewRects(1200, 800).room).toEqual({ x: 12, y: 12, width: 1176, height: 776 });
  expect(computeRoomViewRects(20, 20).room).toEqual({ x: 12, y: 12, width: 0, height: 0 });
  expect(computeRoomViewRects(1920, 1080, 0, 0).room).toEqual({ x: 0, y: 0, width: 1920, height: 1080 });
});
