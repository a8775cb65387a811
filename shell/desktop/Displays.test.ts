/*
 * Checks where a saved window place ends up on two displays side by side, the primary one starting
 * at x = 0 and the other at -1920.
 */
import { expect, test } from "vitest";
import type { DevToolsSession } from "./DevToolsPipe.ts";
import { Displays } from "./Displays.ts";

const screen = (isPrimary: boolean, availLeft: number, availTop: number) => ({
  isPrimary,
  availLeft,
  availTop,
  availWidth: 1920,
  availHeight: 1040,
  devicePixelRatio: 1,
});

// At x = 1800 a strip of 120 pixels remains in reach, at -2900 only 20 of the needed 100. The
// middle is (1920 - 1000) / 2 = 460 and (1040 - 720) / 2 = 160.
test.each([
  { where: "on the second display", place: { x: -1800, y: 40 }, comes: { x: -1800, y: 40 } },
  { where: "half beside the displays", place: { x: 1800, y: 900 }, comes: { x: 1800, y: 900 } },
  { where: "on a display that has gone", place: { x: 2000, y: 40 }, comes: { x: 460, y: 160 } },
  { where: "with its upper edge above", place: { x: 100, y: -40 }, comes: { x: 460, y: 160 } },
  { where: "with a strip of its side", place: { x: -2900, y: 40 }, comes: { x: 460, y: 160 } },
])("a window $where opens at $comes", async ({ place, comes }) => {
  const displays = new Displays();
  const size = { width: 1000, height: 720 };
  // Before the first `read` no display is known, and every place stays.
  expect(displays.bringBack({ ...place, ...size })).toMatchObject(place);
  await displays.read({
    call: async () => ({ screenInfos: [screen(false, -1920, 0), screen(true, 0, 0)] }),
  } as unknown as DevToolsSession);
  expect(displays.bringBack({ ...place, ...size })).toEqual({ ...comes, ...size });
});
