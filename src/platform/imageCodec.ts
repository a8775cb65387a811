import sharp, { type Sharp } from "sharp";

// With the codec's single thread, decoding a scan takes almost twice as long.
sharp.concurrency(4);
// A drawing of a few kilobytes can take minutes, and nobody scans or photographs one.
sharp.block({ operation: ["VipsForeignLoadSvg"] });

/** As many as the largest sensors of telephones have. A file of a few kilobytes can claim to hold any number. */
const MAX_PIXELS = 200_000_000;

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

/** Decodes a picture file; one that is no picture gives an empty picture. */
export async function decodeImage(file: Uint8Array) {
  const open = () =>
    sharp(file, { failOn: "error", limitInputPixels: MAX_PIXELS })
      .toColourspace("srgb")
      // Black print on a transparent ground would otherwise turn into a black page.
      .flatten({ background: "white" });
  try {
    const { width, height } = await sharp(file).metadata();
    return new NativeImage(width, height, open);
  } catch {
    return new NativeImage(0, 0, open);
  }
}
