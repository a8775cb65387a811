export type RowStack = ReturnType<typeof stackRows>;

/**
 * Where rows stand below each other, in page pixels. `sections` holds how many rows each section has; a heading stands
 * over each of them.
 */
export function stackRows(
  count: number,
  heightOf: (index: number) => number,
  { sections = [], headingHeight = 0 }: { sections?: number[]; headingHeight?: number } = {},
) {
  const bottoms = new Float64Array(count);
  const blocks: { from: number; to: number; top: number; height: number }[] = [];
  let bottom = 0;
  let from = 0;
  for (const size of sections.length > 0 ? sections : [count]) {
    const top = bottom;
    const to = Math.min(from + size, count);
    bottom += headingHeight;
    for (let index = from; index < to; index++) {
      bottom += heightOf(index);
      bottoms[index] = bottom;
    }
    blocks.push({ from, to, top, height: bottom - top });
    from = to;
  }

  /** The first row that ends below this height, or the last one. */
  function indexAt(y: number) {
    let low = 0;
    let high = count - 1;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((bottoms[middle] ?? 0) > y) high = middle;
      else low = middle + 1;
    }
    return low;
  }

  const bottomOf = (index: number) => bottoms[index] ?? 0;
  const topOf = (index: number) => bottomOf(index) - heightOf(index);
  return { blocks, headingHeight, indexAt, topOf, bottomOf };
}
