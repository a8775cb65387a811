import { open } from "node:fs/promises";
import { imageCodec, type NativeImage } from "../../../platform/imageCodec.ts";
import { exifOrientationToDeg, jpegExifOrientation } from "../../utils/exifOrientation.ts";
import { type ChannelOrder, probeChannelOrder, probePngBytes } from "./channelOrder.ts";
import { inPieces, type RgbImage } from "./rgbImage.ts";
import { rotateBitmapQuarter } from "./rotateBitmap.ts";

export type NormalizedImage = { jpeg: Uint8Array; width: number; height: number };

const SRC_MAX_SIDE = 3200;
const EXIF_READ_BYTES = 256 * 1024;
const JPEG_QUALITY = 92;

/**
 * The upright pixels of a picture file, its longer side at most 3200; null when the file is no picture.
 * `extraDeg` turns clockwise, on top of what the file's EXIF orientation asks for.
 */
export async function decodeImageViaNativeImage(path: string, extraDeg = 0): Promise<RgbImage | null> {
  const decoded = await decodeLimited(path, extraDeg);
  if (!decoded) return null;
  const { image, deg } = decoded;
  const bitmap = await image.toBitmap();
  if (bitmap.length < image.width * image.height * 4) return null;

  const order = await channelOrder();
  const turned = deg === 0 ? null : rotateBitmapQuarter(bitmap, image.width, image.height, deg);
  const rgb = packRgb(turned ?? bitmap, image.width * image.height, order);
  const isOnItsSide = turned !== null && deg % 180 !== 0;
  return isOnItsSide
    ? { rgb, width: image.height, height: image.width }
    : { rgb, width: image.width, height: image.height };
}

/**
 * The same picture as `decodeImageViaNativeImage` gives, as a JPEG: frames found on the one fit the other.
 * Null when the file gives no picture; never fails.
 */
export async function normalizedImageForDocument(
  path: string,
  extraDeg = 0,
): Promise<NormalizedImage | null> {
  try {
    const decoded = await decodeLimited(path, extraDeg);
    if (!decoded) return null;
    const image = await rotateNativeImage(imageCodec, decoded.image, decoded.deg);
    const jpeg = await image.toJpeg(JPEG_QUALITY);
    return jpeg.length > 0 ? { jpeg, width: image.width, height: image.height } : null;
  } catch {
    // The caller then takes the file's own bytes.
    return null;
  }
}

/** The picture turned clockwise by 90, 180, 270 or -90 degrees, or as it was when it can't be turned. */
export async function rotateNativeImage(
  codec: Pick<typeof imageCodec, "fromBitmap">,
  image: NativeImage,
  deg: number,
) {
  if (deg === 0) return image;
  try {
    const turned = rotateBitmapQuarter(await image.toBitmap(), image.width, image.height, deg);
    if (!turned) return image;
    return deg % 180 === 0
      ? codec.fromBitmap(turned, image.width, image.height)
      : codec.fromBitmap(turned, image.height, image.width);
  } catch {
    return image;
  }
}

/** Clockwise degrees (0, 90, 180 or -90) that the file's EXIF orientation asks for; 0 for any other file. */
export async function readFileExifRotation(path: string) {
  try {
    await using file = await open(path);
    const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(EXIF_READ_BYTES) });
    return exifOrientationToDeg(jpegExifOrientation(buffer.subarray(0, bytesRead)));
  } catch {
    return 0;
  }
}

/** The size limit comes before the turn, so that both conversions round to the same size. */
async function decodeLimited(path: string, extraDeg: number) {
  const image = await imageCodec.decodeFile(path);
  if (image.isEmpty()) return null;
  const deg = ((await readFileExifRotation(path)) + (extraDeg || 0) + 360) % 360;
  const longestSide = Math.max(image.width, image.height);
  if (longestSide <= SRC_MAX_SIDE) return { image, deg };
  const scale = SRC_MAX_SIDE / longestSide;
  const limited = (side: number) => Math.max(1, Math.round(side * scale));
  return { image: image.resize(limited(image.width), limited(image.height)), deg };
}

let knownOrder: ChannelOrder | null = null;

/** Learnt once for the process; a failed attempt is repeated with the next picture. */
async function channelOrder(): Promise<ChannelOrder> {
  knownOrder ??= probeChannelOrder(await (await imageCodec.decode(probePngBytes())).toBitmap());
  return knownOrder ?? { rIdx: 0, gIdx: 1, bIdx: 2 };
}

/** Packs the pixels where they lie: a second buffer of this size would cost more time than the packing. */
function packRgb(bitmap: Uint8Array, pixels: number, { rIdx, gIdx, bIdx }: ChannelOrder) {
  inPieces(pixels, (start, end) => {
    for (let pixel = start; pixel < end; pixel++) {
      const from = pixel * 4;
      const to = pixel * 3;
      const red = bitmap[from + rIdx] ?? 0;
      const green = bitmap[from + gIdx] ?? 0;
      const blue = bitmap[from + bIdx] ?? 0;
      bitmap[to] = red;
      bitmap[to + 1] = green;
      bitmap[to + 2] = blue;
    }
  });
  return bitmap.subarray(0, pixels * 3);
}
