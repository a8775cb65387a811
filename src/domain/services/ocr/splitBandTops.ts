const INK_BELOW = 165;
const MIN_BAND_HEIGHT = 10;

/** Rows of a picture from `top` up to, but without, `bottom`. */
export type Band = { top: number; bottom: number };

/**
 * The lines of text within a gray picture in which the detector saw one box:
 * it is cut where the ink gets thin between two thick rows.
 */
export function splitBandTops(gray: Uint8Array, width: number, height: number): Band[] {
  const whole = [{ top: 0, bottom: height }];
  if (height < 30 || width < 8) return whole;

  const ink = smoothedInk(gray, width, height);
  const cuts: number[] = [];
  for (let y = 6; y <= height - 7; y++) {
    const around = ink.subarray(Math.max(0, y - 20), Math.min(height, y + 21));
    const least = Math.min(...around);
    const isGap = ink[y] === least && least < 0.5 * Math.max(...around);
    const previous = cuts.at(-1);
    if (isGap && (previous === undefined || y - previous >= 12)) cuts.push(y);
  }

  const edges = [0, ...cuts, height];
  const bands = edges
    .slice(1)
    .map((bottom, index) => ({ top: edges[index] ?? 0, bottom }))
    .filter(({ top, bottom }) => bottom - top >= MIN_BAND_HEIGHT);
  return bands.length > 1 ? bands : whole;
}

/** Dark pixels of each row, averaged with the two rows above and below. */
function smoothedInk(gray: Uint8Array, width: number, height: number) {
  const ink = new Float64Array(height);
  for (let y = 0; y < height; y++) {
    for (const value of gray.subarray(y * width, (y + 1) * width)) {
      if (value < INK_BELOW) ink[y] = (ink[y] ?? 0) + 1;
    }
  }
  return ink.map(
    (_, y) => ink.subarray(Math.max(0, y - 2), y + 3).reduce((sum, count) => sum + count, 0) / 5,
  );
}
