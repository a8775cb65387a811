/*
 * Feeds generated pictures to decodeImage and isDamaged, whole, cut short or with bytes added, to
 * fix where a harmless oddity ends and damage begins.
 */
import sharp from "sharp";
import { expect, test } from "vitest";
import { decodeImage, isDamaged } from "./imageCodec.ts";

test("photos and scans are read whatever their names say, but no drawings, which can take minutes", async () => {
  const picture = sharp({ create: { width: 4, height: 3, channels: 3, background: "white" } });
  for (const format of ["png", "jpeg", "webp"] as const) {
    const { width, height } = await decodeImage(await picture.clone().toFormat(format).toBuffer());
    expect([width, height], format).toEqual([4, 3]);
  }
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="4" height="3"/>';
  expect((await decodeImage(Buffer.from(drawing))).isEmpty()).toBe(true);
});

test("a photo that breaks off is damaged, a whole one is not, whatever follows it or is left out", async () => {
  // Noise keeps the JPEG large, so that the cuts below fall among its pixels; a plain white
  // picture would shrink to very little.
  const noise = { type: "gaussian" as const, mean: 128, sigma: 30 };
  const picture = sharp({ create: { width: 400, height: 300, channels: 3, background: "white", noise } });
  const pixels = await picture.png().toBuffer();
  const photos = {
    "from a camera": await sharp(pixels).withMetadata({ orientation: 6 }).jpeg().toBuffer(),
    progressive: await sharp(pixels).jpeg({ mozjpeg: true }).toBuffer(),
  };
  for (const [name, photo] of Object.entries(photos)) {
    const zeros = Buffer.alloc(photo.length);
    const film = Buffer.concat([Buffer.from("\0\0\0\x18ftypmp42"), pixels]);
    for (const rest of [Buffer.alloc(0), zeros, film, photo.subarray(0, 5000)]) {
      expect(await isDamaged(Buffer.concat([photo, rest])), `${name}, ${rest.length} bytes more`).toBe(false);
    }
    // Without its last two bytes the photo lacks just the end mark, which decodeImage puts back
    // because no pixel is missing.
    const endless = photo.subarray(0, -2);
    expect(await isDamaged(endless), name).toBe(false);
    expect((await (await decodeImage(endless)).toJpeg(90)).length).toBeGreaterThan(0);

    // Two bytes are the bare start mark, which gives an empty picture; the longer parts lose
    // pixels.
    for (const length of [2, 700, photo.length / 2, photo.length - 100]) {
      const part = photo.subarray(0, length);
      expect(await isDamaged(part), `${name}, ${length} bytes`).toBe(true);
      // Brings the part back to the photo's full length, so that size alone can't give the damage
      // away.
      const isFilledUp = Buffer.concat([part, zeros.subarray(part.length)]);
      expect(await isDamaged(isFilledUp), `${name}, ${length} bytes and zeros`).toBe(true);
    }
  }
  expect(await isDamaged(pixels.subarray(0, 5000))).toBe(true);
});
