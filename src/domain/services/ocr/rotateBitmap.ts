/** Squares of this size stay in the processor's cache while rows become columns. */
const TILE = 64;

/**
 * The bitmap (four bytes for each pixel) turned clockwise by 90, 180, 270 or -90 degrees;
 * null when it holds fewer pixels than its size promises.
 */
export function rotateBitmapQuarter(bitmap: Uint8Array, width: number, height: number, deg: number) {
  if (bitmap.length < width * height * 4) return null;
  const quarters = (((deg % 360) + 360) % 360) / 90;
  // A view of whole pixels needs a start that is a multiple of four; a copy begins at zero.
  const aligned = bitmap.byteOffset % 4 === 0 ? bitmap : new Uint8Array(bitmap);
  const source = new Uint32Array(aligned.buffer, aligned.byteOffset, width * height);
  const target = new Uint32Array(source.length);

  // Where pixel (0, 0) lands, and how far apart its neighbours to the right and below come to lie.
  const turns = [
    { origin: 0, stepRight: 1, stepDown: width },
    { origin: height - 1, stepRight: height, stepDown: -1 },
    { origin: width * height - 1, stepRight: -1, stepDown: -width },
    { origin: (width - 1) * height, stepRight: -height, stepDown: 1 },
  ];
  const turn = turns[quarters];
  if (!turn) return null;

  for (let tileY = 0; tileY < height; tileY += TILE) {
    for (let tileX = 0; tileX < width; tileX += TILE) {
      for (let y = tileY; y < Math.min(tileY + TILE, height); y++) {
        for (let x = tileX; x < Math.min(tileX + TILE, width); x++) {
          target[turn.origin + x * turn.stepRight + y * turn.stepDown] = source[y * width + x] ?? 0;
        }
      }
    }
  }
  return new Uint8Array(target.buffer);
}
