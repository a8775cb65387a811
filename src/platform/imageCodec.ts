import sharp, { type Sharp } from "sharp";

// With the codec's single thread, decoding a scan takes almost twice as long.
sharp.concurrency(4);
// A drawing of a few kilobytes can take minutes, and nobody scans or photographs one.
sharp.block({ operation: ["VipsForeignLoadSvg"] });

/** As many as the largest sensors of telephones have. A file of a few kilobytes can claim to hold any number. */
const MAX_PIXELS = 200_000_000;
const JPEG_START = Buffer.from([0xff, 0xd8]);
const JPEG_END = Buffer.from([0xff, 0xd9]);
/** Stands for thousands of pixels in a JPEG, and for nothing behind the last one. */
const NOISE = Uint8Array.from({ length: 4096 }, (_, index) => (index * 151) % 0xff);

/** Opens its input anew for every use, so that nothing is decoded before its final size is known. */
type OpenPixels = () => Sharp;

/** A decoded picture. It has width and height 0 when the input is no picture. */
export class NativeImage {
  readonly width: number;
  readonly height: number;
  readonly #open: OpenPixels;

  constructor(width: number, height: number, open: OpenPixels) {
    this.width = width;
    this.height = height;
    this.#open = open;
  }

  isEmpty() {
    return this.width === 0 || this.height === 0;
  }

  /** Exactly this size; the proportions are the caller's affair. */
  resize(width: number, height: number) {
    return new NativeImage(width, height, () => this.#open().resize(width, height, { fit: "fill" }));
  }

  /** Turned clockwise by a multiple of 90 degrees. */
  rotate(deg: number) {
    if (deg % 360 === 0) return this;
    const isOnItsSide = deg % 180 !== 0;
    const [width, height] = isOnItsSide ? [this.height, this.width] : [this.width, this.height];
    return new NativeImage(width, height, () => this.#open().rotate(deg));
  }

  /** Three bytes for each pixel: red, green, blue; rows from the top without gaps. */
  async toRgb(): Promise<Uint8Array> {
    return this.#open().raw({ depth: "uchar" }).toBuffer();
  }

  async toJpeg(quality: number): Promise<Uint8Array> {
    return this.#open().jpeg({ quality }).toBuffer();
  }

  async toPng(): Promise<Uint8Array> {
    return this.#open().png().toBuffer();
  }
}

/** Decodes a picture file; one that is no picture gives an empty picture. Of a damaged one no pixels can be had. */
export async function decodeImage(file: Uint8Array) {
  const whole = await withEnd(file);
  const open = () =>
    sharp(whole, { failOn: "error", limitInputPixels: MAX_PIXELS })
      .toColourspace("srgb")
      // Black print on a transparent ground would otherwise turn into a black page.
      .flatten({ background: "white" });
  try {
    const { width, height } = await sharp(whole, { limitInputPixels: false }).metadata();
    return new NativeImage(width, height, open);
  } catch {
    return new NativeImage(0, 0, open);
  }
}

/** Whether a part of the picture is missing, or all of it. One that is only too large to be decoded is whole. */
export async function isDamaged(file: Uint8Array) {
  const image = await decodeImage(file);
  if (image.width * image.height > MAX_PIXELS) return false;
  const pixels = await image
    .resize(1, 1)
    .toRgb()
    .catch(() => null);
  return pixels === null;
}

/**
 * To the codec a JPEG without the mark at its end is one that breaks off. Some programs leave out that mark alone, so it
 * is put there when no pixel is missing before it.
 */
async function withEnd(file: Uint8Array) {
  if (!JPEG_START.equals(file.subarray(0, 2))) return file;
  // A copy that broke off may still have its full length, with zeros for the rest.
  const lastByte = file.findLastIndex((byte) => byte !== 0);
  const filled = file.subarray(0, lastByte + 1);
  if (JPEG_END.equals(filled.subarray(-2)) || (await sample(filled, "error"))) return filled;

  // Among the pixels 0xff has a zero behind it.
  const pixels = file.subarray(0, file[lastByte] === 0xff ? lastByte + 2 : lastByte + 1);
  const ended = Buffer.concat([pixels, JPEG_END]);
  const noisy = Buffer.concat([pixels, NOISE, JPEG_END]);
  const [picture, noisyPicture] = [await sample(ended, "none"), await sample(noisy, "none")];
  return picture && noisyPicture?.equals(picture) ? ended : filled;
}

/** Enough of a picture to see whether it is the same as another; null when it can't be decoded. */
function sample(file: Uint8Array, failOn: "error" | "none") {
  const picture = sharp(file, { failOn, limitInputPixels: MAX_PIXELS });
  return picture
    .resize(1000, 1000, { fit: "fill" })
    .raw()
    .toBuffer()
    .catch(() => null);
}
