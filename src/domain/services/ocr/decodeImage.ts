import { open } from "node:fs/promises";
import { decodeImageFile } from "../../../platform/imageCodec.ts";
import { exifOrientationToDeg, jpegExifOrientation } from "../../utils/exifOrientation.ts";
import type { RgbImage } from "./rgbImage.ts";

export type NormalizedImage = { jpeg: Uint8Array; width: number; height: number };

const SRC_MAX_SIDE = 3200;
const EXIF_READ_BYTES = 256 * 1024;
const JPEG_QUALITY = 92;

/**
 * The upright pixels of a picture file, its longer side at most 3200; null when the file is no picture.
 * `extraDeg` turns clockwise, on top of what the file's EXIF orientation asks for.
 */
export async function decodeImageViaNativeImage(path: string, extraDeg = 0): Promise<RgbImage | null> {
  const image = await decodeUpright(path, extraDeg);
  return image && { rgb: await image.toRgb(), width: image.width, height: image.height };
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
    const image = await decodeUpright(path, extraDeg);
    return image && { jpeg: await image.toJpeg(JPEG_QUALITY), width: image.width, height: image.height };
  } catch {
    // The caller then takes the file's own bytes.
    return null;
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

async function decodeUpright(path: string, extraDeg: number) {
  const image = await decodeImageFile(path);
  if (image.isEmpty()) return null;
  const scale = Math.min(1, SRC_MAX_SIDE / Math.max(image.width, image.height));
  const limited = (side: number) => Math.max(1, Math.round(side * scale));
  const resized = scale < 1 ? image.resize(limited(image.width), limited(image.height)) : image;
  return resized.rotate((await readFileExifRotation(path)) + (extraDeg || 0));
}
