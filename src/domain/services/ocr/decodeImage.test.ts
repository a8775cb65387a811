import sharp from "sharp";
import { expect, test } from "vitest";
import { decodeImageViaNativeImage, normalizedImageForDocument, pictureThumb } from "./decodeImage.ts";

/** A white picture with a red square in its upper left corner. */
async function markedPicture({
  width,
  height,
  orientation,
}: {
  width: number;
  height: number;
  orientation?: number;
}) {
  const mark = { width: 8, height: 8, channels: 3 as const, background: "red" };
  const picture = sharp({ create: { width, height, channels: 3, background: "white" } })
    .composite([{ input: { create: mark }, left: 0, top: 0 }])
    .jpeg();
  return (orientation ? picture.withMetadata({ orientation }) : picture).toBuffer();
}

function cornerOfMark({ rgb, width, height }: { rgb: Uint8Array; width: number; height: number }) {
  const greenAt = (x: number, y: number) => rgb[(y * width + x) * 3 + 1] ?? 0;
  const corners = {
    "upper left": greenAt(1, 1),
    "upper right": greenAt(width - 2, 1),
    "lower left": greenAt(1, height - 2),
    "lower right": greenAt(width - 2, height - 2),
  };
  return Object.entries(corners).find(([, green]) => green < 128)?.[0];
}

test.each([
  { width: 6400, height: 64, orientation: 6, extraDeg: 0, size: [32, 3200], mark: "upper right" },
  { width: 6400, height: 64, orientation: 6, extraDeg: 90, size: [3200, 32], mark: "lower right" },
  { width: 60, height: 40, orientation: 8, extraDeg: 0, size: [40, 60], mark: "lower left" },
  { width: 60, height: 40, orientation: 2, extraDeg: 0, size: [60, 40], mark: "upper left" },
  { width: 3201, height: 16, orientation: undefined, extraDeg: 180, size: [3200, 16], mark: "lower right" },
])(
  "$width×$height, orientation $orientation, turned by $extraDeg",
  async ({ extraDeg, size, mark, ...picture }) => {
    const file = await markedPicture(picture);

    const decoded = await decodeImageViaNativeImage(file, extraDeg);
    const normalized = await normalizedImageForDocument(file, extraDeg);

    expect(decoded && [decoded.width, decoded.height, cornerOfMark(decoded)]).toEqual([...size, mark]);
    const { data: rgb, info } = await sharp(normalized?.jpeg).raw().toBuffer({ resolveWithObject: true });
    expect([info.width, info.height, cornerOfMark({ ...info, rgb })]).toEqual([...size, mark]);
  },
);

test("print on a transparent ground stays readable", async () => {
  const background = { r: 0, g: 0, b: 0, alpha: 0 };
  const stamp = await sharp({ create: { width: 2, height: 1, channels: 4, background } })
    .png()
    .toBuffer();

  expect((await decodeImageViaNativeImage(stamp))?.rgb.every((value) => value === 255)).toBe(true);
});

test("a thumb has its width before it is turned", async () => {
  const thumb = await pictureThumb(await markedPicture({ width: 80, height: 40, orientation: 6 }), 20);
  expect(await sharp(thumb ?? undefined).metadata()).toMatchObject({ format: "png", width: 10, height: 20 });
});

test("a file that is no picture gives none", async () => {
  const file = Buffer.from("%PDF-1.7");

  expect(await decodeImageViaNativeImage(file)).toBeNull();
  expect(await normalizedImageForDocument(file)).toBeNull();
  expect(await pictureThumb(file, 20)).toBeNull();
});

test("a small file of too many pixels is refused before they fill the memory", async () => {
  const picture = sharp({ create: { width: 15_000, height: 15_000, channels: 3, background: "white" } });
  const file = await picture.png({ compressionLevel: 9 }).toBuffer();
  await expect(normalizedImageForDocument(file)).rejects.toThrow("pixel limit");
});
