import type { Frame } from "../../utils/ocrLine.ts";

/** Packed pixels: three bytes each, red, green, blue; rows from the top without gaps. */
export type RgbImage = { rgb: Uint8Array; width: number; height: number };

/** The scaled picture; fractions of a colour value are cut off, not rounded. */
export function resizeRgbBilinear(
  source: Uint8Array,
  sourceWidth: number,
  sourceHeight: number,
  width: number,
  height: number,
) {
  const columns = bilinearAxis(sourceWidth, width);
  const rows = bilinearAxis(sourceHeight, height);
  const target = new Uint8Array(width * height * 3);
  let next = 0;
  for (let y = 0; y < height; y++) {
    const upperRow = (rows.first[y] ?? 0) * sourceWidth;
    const lowerRow = (rows.second[y] ?? 0) * sourceWidth;
    const lower = rows.secondShare[y] ?? 0;
    const upper = 1 - lower;
    for (let x = 0; x < width; x++) {
      const leftColumn = columns.first[x] ?? 0;
      const rightColumn = columns.second[x] ?? 0;
      const right = columns.secondShare[x] ?? 0;
      const left = 1 - right;
      const a = (upperRow + leftColumn) * 3;
      const b = (upperRow + rightColumn) * 3;
      const c = (lowerRow + leftColumn) * 3;
      const d = (lowerRow + rightColumn) * 3;
      // A loop over the colours would take half as long again, and a page has millions of pixels.
      target[next] =
        ((source[a] ?? 0) * left + (source[b] ?? 0) * right) * upper +
        ((source[c] ?? 0) * left + (source[d] ?? 0) * right) * lower;
      target[next + 1] =
        ((source[a + 1] ?? 0) * left + (source[b + 1] ?? 0) * right) * upper +
        ((source[c + 1] ?? 0) * left + (source[d + 1] ?? 0) * right) * lower;
      target[next + 2] =
        ((source[a + 2] ?? 0) * left + (source[b + 2] ?? 0) * right) * upper +
        ((source[c + 2] ?? 0) * left + (source[d + 2] ?? 0) * right) * lower;
      next += 3;
    }
  }
  return target;
}

/** For each target position: its two neighbours in the source and the share of the second one. */
function bilinearAxis(sourceLength: number, targetLength: number) {
  const first = new Int32Array(targetLength);
  const second = new Int32Array(targetLength);
  const secondShare = new Float64Array(targetLength);
  for (let target = 0; target < targetLength; target++) {
    const centre = (target + 0.5) * (sourceLength / targetLength) - 0.5;
    const position = Math.min(Math.max(centre, 0), sourceLength - 1);
    first[target] = Math.floor(position);
    second[target] = Math.min(sourceLength - 1, Math.floor(position) + 1);
    secondShare[target] = position - Math.floor(position);
  }
  return { first, second, secondShare };
}

export function cropRgb(image: RgbImage, { x, y, width, height }: Frame): RgbImage {
  const rgb = new Uint8Array(width * height * 3);
  for (let row = 0; row < height; row++) {
    const start = ((y + row) * image.width + x) * 3;
    rgb.set(image.rgb.subarray(start, start + width * 3), row * width * 3);
  }
  return { rgb, width, height };
}

export function grayFromRgb(rgb: Uint8Array) {
  const gray = new Uint8Array(rgb.length / 3);
  for (let pixel = 0; pixel < gray.length; pixel++) {
    const at = pixel * 3;
    gray[pixel] = (299 * (rgb[at] ?? 0) + 587 * (rgb[at + 1] ?? 0) + 114 * (rgb[at + 2] ?? 0)) / 1000;
  }
  return gray;
}

/**
 * Does the work on millions of pixels in many calls. The runtime makes a function fast once it has been called often;
 * a single long loop can stay slow to its end, which would cost the first pages a quarter of a second each.
 */
export function inPieces(pixels: number, work: (start: number, end: number) => void) {
  const piece = 4096;
  for (let start = 0; start < pixels; start += piece) work(start, Math.min(start + piece, pixels));
}
