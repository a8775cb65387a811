/**
 * How much detail a gray picture shows: the whole of it, then its top, middle and bottom third.
 * Blurred pictures have low values.
 */
export function sharpnessFromGray(gray: Uint8Array, width: number, height: number) {
  // The outermost rows and columns lack neighbours on one side, so only the pixels within them
  // count.
  const innerRows = height - 2;
  const innerWidth = width - 2;
  if (innerRows <= 0) return [0, 0, 0, 0];

  const edges = laplacian(blur(gray, width, height), width, height);
  // The bottom third takes what is left over: 12 rows have 10 inner ones, split into 3, 3 and 4. A
  // single inner row goes to the top, and the other two parts are empty.
  const third = Math.max(1, Math.trunc(innerRows / 3)) * innerWidth;
  return [
    variance(edges),
    variance(edges.subarray(0, third)),
    variance(edges.subarray(third, 2 * third)),
    variance(edges.subarray(2 * third)),
  ];
}

/** Means of 3×3 pixels; a picture's border stays as it is. */
function blur(gray: Uint8Array, width: number, height: number) {
  const blurred = new Float64Array(gray);
  // Sums come from `gray`, since `blurred` already holds changed pixels. As the window slides on,
  // only its right column has to be added up anew.
  const column = (at: number) => (gray[at - width] ?? 0) + (gray[at] ?? 0) + (gray[at + width] ?? 0);
  for (let y = 1; y < height - 1; y++) {
    let left = column(y * width);
    let middle = column(y * width + 1);
    for (let at = y * width + 1; at < (y + 1) * width - 1; at++) {
      const right = column(at + 1);
      blurred[at] = (left + middle + right) / 9;
      left = middle;
      middle = right;
    }
  }
  return blurred;
}

function laplacian(pixels: Float64Array, width: number, height: number) {
  const edges = new Float64Array(Math.max(0, (width - 2) * (height - 2)));
  let next = 0;
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      const at = y * width + x;
      const beside = (pixels[at - 1] ?? 0) + (pixels[at + 1] ?? 0);
      const aboveAndBelow = (pixels[at - width] ?? 0) + (pixels[at + width] ?? 0);
      // Even areas and steady slopes give 0: 20 between 10 and 30 both ways is 80 - 40 - 40.
      edges[next++] = 4 * (pixels[at] ?? 0) - beside - aboveAndBelow;
    }
  }
  return edges;
}

function variance(values: Float64Array) {
  // An empty part would otherwise give 0 / 0, which is NaN.
  if (values.length === 0) return 0;
  let sum = 0;
  for (let at = 0; at < values.length; at++) sum += values[at] ?? 0;
  const mean = sum / values.length;
  let squares = 0;
  for (let at = 0; at < values.length; at++) squares += ((values[at] ?? 0) - mean) ** 2;
  return squares / values.length;
}
