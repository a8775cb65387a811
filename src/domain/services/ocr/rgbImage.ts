import type { Frame } from "../../utils/ocrLine.ts";

/** Packed pixels: three bytes each, red, green, blue; rows from the top without gaps. */
export type DecodedImage = { rgb: Uint8Array; width: number; height: number };

/** The scaled picture; fractions of a colour value are cut off, not rounded. */
export function resizeRgbBilinear(
  source: Uint8Array,
  sourceWidth: number,
  sourceHeight: number,
  width: number,
  height: number,
) {
  const rowBytes = sourceWidth * 3;
  const columns = bilinearAxis(sourceWidth, width, 3);
  const rows = bilinearAxis(sourceHeight, height, rowBytes);
  const target = new Uint8Array(width * height * 3);
  const sourceRow = (start = 0) => source.subarray(start, start + rowBytes);
  for (let y = 0; y < height; y++) {
    const targetRow = target.subarray(y * width * 3, (y + 1) * width * 3);
    mixRows(
      targetRow,
      sourceRow(rows.first[y]),
      sourceRow(rows.second[y]),
      rows.secondShare[y] ?? 0,
      columns,
    );
  }
  return target;
}

/** A function of its own, since the runtime makes one fast after many calls, not in the midst of a long one. */
function mixRows(
  target: Uint8Array,
  upperRow: Uint8Array,
  lowerRow: Uint8Array,
  lower: number,
  columns: ReturnType<typeof bilinearAxis>,
) {
  const upper = 1 - lower;
  for (let x = 0, to = 0; to < target.length; x++, to += 3) {
    const a = columns.first[x] ?? 0;
    const b = columns.second[x] ?? 0;
    const right = columns.secondShare[x] ?? 0;
    const left = 1 - right;
    // A loop over the colours would take half as long again, and a page has millions of pixels.
    target[to] =
      ((upperRow[a] ?? 0) * left + (upperRow[b] ?? 0) * right) * upper +
      ((lowerRow[a] ?? 0) * left + (lowerRow[b] ?? 0) * right) * lower;
    target[to + 1] =
      ((upperRow[a + 1] ?? 0) * left + (upperRow[b + 1] ?? 0) * right) * upper +
      ((lowerRow[a + 1] ?? 0) * left + (lowerRow[b + 1] ?? 0) * right) * lower;
    target[to + 2] =
      ((upperRow[a + 2] ?? 0) * left + (upperRow[b + 2] ?? 0) * right) * upper +
      ((lowerRow[a + 2] ?? 0) * left + (lowerRow[b + 2] ?? 0) * right) * lower;
  }
}

/** For each target position: where its two neighbours start in the source, and the share of the second one. */
function bilinearAxis(sourceLength: number, targetLength: number, stepBytes: number) {
  const first = new Int32Array(targetLength);
  const second = new Int32Array(targetLength);
  const secondShare = new Float64Array(targetLength);
  for (let target = 0; target < targetLength; target++) {
    const centre = (target + 0.5) * (sourceLength / targetLength) - 0.5;
    const position = Math.min(Math.max(centre, 0), sourceLength - 1);
    first[target] = Math.floor(position) * stepBytes;
    second[target] = Math.min(sourceLength - 1, Math.floor(position) + 1) * stepBytes;
    secondShare[target] = position - Math.floor(position);
  }
  return { first, second, secondShare };
}

export function cropRgb(image: DecodedImage, { x, y, width, height }: Frame): DecodedImage {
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
