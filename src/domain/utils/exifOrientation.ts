const EXIF_MARK = "Exif\0\0";
const ORIENTATION_TAG = 0x0112;
const SHORT = 3;

/** Clockwise degrees that turn the picture upright. Mirrored pictures are turned but stay mirrored. */
export function exifOrientationToDeg(orientation: number | null) {
  if (orientation === 3) return 180;
  if (orientation === 5 || orientation === 6) return 90;
  if (orientation === 7 || orientation === 8) return -90;
  return 0;
}

/** The EXIF orientation of a JPEG; null when there is none before the pixels begin. */
export function jpegExifOrientation(bytes: Uint8Array) {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (bytes.length < 12 || view.getUint16(0) !== 0xffd8) return null;

  let offset = 2;
  while (offset + 4 <= bytes.length) {
    if (view.getUint8(offset) !== 0xff) return null;
    const marker = view.getUint8(offset + 1);
    const standsAlone = marker === 0xd9 || marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7);
    if (standsAlone) {
      offset += 2;
      continue;
    }
    const startOfPixels = marker === 0xda;
    const length = view.getUint16(offset + 2);
    if (startOfPixels || length < 2) return null;

    const data = offset + 4;
    const isExif = marker === 0xe1 && String.fromCharCode(...bytes.subarray(data, data + 6)) === EXIF_MARK;
    if (isExif) return tiffOrientation(bytes, data + 6, bytes.length);
    offset += 2 + length;
  }
  return null;
}

/** The orientation in the first directory of a TIFF header that lies between `start` and `limit`. */
export function tiffOrientation(bytes: Uint8Array, start: number, limit: number) {
  if (start + 8 > limit) return null;
  const view = new DataView(bytes.buffer, bytes.byteOffset, limit);
  const byteOrder = view.getUint16(start);
  const littleEndian = byteOrder === 0x4949;
  if (!littleEndian && byteOrder !== 0x4d4d) return null;
  if (view.getUint16(start + 2, littleEndian) !== 42) return null;

  const directory = start + view.getUint32(start + 4, littleEndian);
  if (directory + 2 > limit) return null;
  const entries = view.getUint16(directory, littleEndian);
  for (let index = 0; index < entries; index++) {
    const entry = directory + 2 + index * 12;
    if (entry + 12 > limit) return null;
    const tag = view.getUint16(entry, littleEndian);
    const type = view.getUint16(entry + 2, littleEndian);
    if (tag === ORIENTATION_TAG && type === SHORT) return view.getUint16(entry + 8, littleEndian) || null;
  }
  return null;
}
