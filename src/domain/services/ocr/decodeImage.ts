import { decodeImage } from "../../../platform/imageCodec.ts";
import { exifOrientationToDeg, jpegExifOrientation } from "../../utils/exifOrientation.ts";
import type { DecodedImage } from "./rgbImage.ts";

export type NormalizedImage = { jpeg: Uint8Array; width: number; height: number };

const SRC_MAX_SIDE = 3200;
const EXIF_READ_BYTES = 256 * 1024;
const JPEG_QUALITY = 92;

/**
 * The upright pixels of a picture file, its longer side at most 3200; null when the file is no picture.
 * `extraDeg` turns clockwise, on top of what the file's EXIF orientation asks for.
 */
export async function decodeImageViaNativeImage(
  file: Uint8Array,
  extraDeg = 0,
): Promise<DecodedImage | null> {
  const image = await decodeUpright(file, extraDeg);
  return image && { rgb: await image.toRgb(), width: image.width, height: image.height };
}

/**
 * The same picture as `decodeImageViaNativeImage` gives, as a JPEG: frames found on the one fit the other.
 * Null when the file is no picture.
 */
export async function normalizedImageForDocument(
  file: Uint8Array,
  extraDeg = 0,
): Promise<NormalizedImage | null> {
  const image = await decodeUpright(file, extraDeg);
  return image && { jpeg: await image.toJpeg(JPEG_QUALITY), width: image.width, height: image.height };
}

/** A PNG of the picture, scaled to a width and only then turned upright; null when the file is no picture. */
export async function pictureThumb(file: Uint8Array, width: number) {
  const image = await decodeImage(file);
  if (image.isEmpty()) return null;
  const height = Math.max(1, Math.round((width * image.height) / image.width));
  return image.resize(width, height).rotate(readFileExifRotation(file)).toPng();
}

async function decodeUpright(file: Uint8Array, extraDeg: number) {
  const image = await decodeImage(file);
  if (image.isEmpty()) return null;
  const scale = Math.min(1, SRC_MAX_SIDE / Math.max(image.width, image.height));
  const limited = (side: number) => Math.max(1, Math.round(side * scale));
  const resized = scale < 1 ? image.resize(limited(image.width), limited(image.height)) : image;
  return resized.rotate(readFileExifRotation(file) + (extraDeg || 0));
}

/** Clockwise degrees (0, 90, 180 or -90) that the file's EXIF orientation asks for; 0 for any other file. */
function readFileExifRotation(file: Uint8Array) {
  return exifOrientationToDeg(jpegExifOrientation(file.subarray(0, EXIF_READ_BYTES)));
}
