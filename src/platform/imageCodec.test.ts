import sharp from "sharp";
import { expect, test } from "vitest";
import { decodeImage } from "./imageCodec.ts";

test("photos and scans are read whatever their names say, but no drawings, which can take minutes", async () => {
  const picture = sharp({ create: { width: 4, height: 3, channels: 3, background: "white" } });
  for (const format of ["png", "jpeg", "webp"] as const) {
    const { width, height } = await decodeImage(await picture.clone().toFormat(format).toBuffer());
    expect([width, height], format).toEqual([4, 3]);
  }
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="4" height="3"/>';
  expect((await decodeImage(Buffer.from(drawing))).isEmpty()).toBe(true);
});
