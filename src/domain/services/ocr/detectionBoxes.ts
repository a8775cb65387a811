/** The detector's answer: how probable text is in each cell of the scaled page. */
export type ProbabilityMap = { probabilities: Float32Array; width: number; height: number };

/** A rectangle in map cells; `right` and `bottom` lie just outside of it. */
export type DetectionBox = { left: number; top: number; right: number; bottom: number; score: number };

const DET_THRESH = 0.3;
const DET_BOX_THRESH = 0.5;
const DET_MIN_AREA = 8;
const DET_UNCLIP_RATIO = 1.6;
const PAD_V_CAP_FRAC = 0.35;
/** So many times its thickness a line is at least long. */
const LINE_LENGTH = 20;

/**
 * The boxes around connected text, grown to where the letters really end; they may reach past the map.
 * `slope` tells how far the lines sink for each cell to the right.
 */
export function dbPostprocess(map: ProbabilityMap) {
  const components = findComponents(map);
  const grown = components
    .filter(({ cells, sum }) => cells >= DET_MIN_AREA && sum / cells >= DET_BOX_THRESH)
    .map(growBox);
  const boxes = grown.filter((box) => !grown.some((other) => other !== box && covers(other, box)));
  return { boxes, slope: slopeOf(components) };
}

type Component = {
  minX: number;
  maxX: number;
  minY: number;
  maxY: number;
  sum: number;
  cells: number;
  /** Sums over the cells, for the slope of the line through them. */
  x: number;
  y: number;
  xx: number;
  xy: number;
};

function findComponents({ probabilities, width, height }: ProbabilityMap) {
  // A closed border around the map spares the search all questions about its edges.
  const stride = width + 2;
  const isOpen = new Uint8Array(stride * (height + 2));
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if ((probabilities[y * width + x] ?? 0) > DET_THRESH) isOpen[(y + 1) * stride + x + 1] = 1;
    }
  }

  const neighbours = [-stride - 1, -stride, -stride + 1, -1, 1, stride - 1, stride, stride + 1];
  const stack = new Int32Array(width * height);
  const components: Component[] = [];
  for (let start = isOpen.indexOf(1); start >= 0; start = isOpen.indexOf(1, start)) {
    const component = {
      minX: width,
      maxX: 0,
      minY: height,
      maxY: 0,
      sum: 0,
      cells: 0,
      x: 0,
      y: 0,
      xx: 0,
      xy: 0,
    };
    components.push(component);
    isOpen[start] = 0;
    stack[0] = start;
    let waiting = 1;
    while (waiting > 0) {
      const cell = stack[--waiting] ?? 0;
      const row = Math.trunc(cell / stride);
      const x = cell - row * stride - 1;
      const y = row - 1;
      if (x < component.minX) component.minX = x;
      if (x > component.maxX) component.maxX = x;
      if (y < component.minY) component.minY = y;
      if (y > component.maxY) component.maxY = y;
      component.sum += probabilities[y * width + x] ?? 0;
      component.cells++;
      component.x += x;
      component.y += y;
      component.xx += x * x;
      component.xy += x * y;
      for (const offset of neighbours) {
        if (!isOpen[cell + offset]) continue;
        isOpen[cell + offset] = 0;
        stack[waiting++] = cell + offset;
      }
    }
  }
  return components;
}

/** The one slope that fits the cells of all lines best. */
function slopeOf(components: Component[]) {
  let covariance = 0;
  let variance = 0;
  for (const { minX, maxX, cells, x, y, xx, xy } of components) {
    // A single word can seem to slant because of its capital letter.
    const thickness = cells / (maxX - minX + 1);
    if (maxX - minX < LINE_LENGTH * thickness) continue;
    covariance += xy - (x * y) / cells;
    variance += xx - (x * x) / cells;
  }
  return variance > 0 ? covariance / variance : 0;
}

function growBox({ minX, maxX, minY, maxY, sum, cells }: Component): DetectionBox {
  const width = maxX - minX + 1;
  const height = maxY - minY + 1;
  const pad = Math.max(1, Math.trunc(DET_UNCLIP_RATIO * ((width * height) / (2 * (width + height)))));
  // Lines of dense print would otherwise grow into each other.
  const padV = Math.min(pad, Math.max(1, Math.trunc(height * PAD_V_CAP_FRAC)));
  return {
    left: minX - pad,
    top: minY - padV,
    right: maxX + pad + 1,
    bottom: maxY + padV + 1,
    score: sum / cells,
  };
}

const areaOf = (box: DetectionBox) => (box.right - box.left) * (box.bottom - box.top);

function covers(other: DetectionBox, box: DetectionBox) {
  const commonWidth = Math.min(other.right, box.right) - Math.max(other.left, box.left);
  const commonHeight = Math.min(other.bottom, box.bottom) - Math.max(other.top, box.top);
  if (commonWidth <= 0 || commonHeight <= 0) return false;
  const area = areaOf(box);
  const otherArea = areaOf(other);
  const isStronger = otherArea > area || (otherArea === area && other.score > box.score);
  return isStronger && commonWidth * commonHeight > 0.65 * area;
}

/**
 * Joins boxes that lie close beside each other in one line of text. The boxes come in reading order: line by line,
 * and the parts of a line that stay apart, such as the cells of a table, from left to right.
 */
export function mergeDetRowBoxes(boxes: DetectionBox[]) {
  const rows: { first: DetectionBox; last: DetectionBox; parts: DetectionBox[] }[] = [];
  // From the left each box is compared with its neighbour, so that a slightly slanting line stays one row.
  for (const box of boxes.toSorted((a, b) => a.left - b.left)) {
    const part = { ...box };
    const row = rows.find(({ last }) => areLevel(last, box));
    if (!row) {
      rows.push({ first: part, last: part, parts: [part] });
    } else if (box.left - row.last.right > 0.9 * Math.min(heightOf(row.last), heightOf(box))) {
      row.parts.push(part);
      row.last = part;
    } else {
      row.last.top = Math.min(row.last.top, box.top);
      row.last.right = Math.max(row.last.right, box.right);
      row.last.bottom = Math.max(row.last.bottom, box.bottom);
      row.last.score = (row.last.score + box.score) / 2;
    }
  }
  return rows.sort((a, b) => centreOf(a.first) - centreOf(b.first)).flatMap(({ parts }) => parts);
}

function areLevel(a: DetectionBox, b: DetectionBox) {
  const minHeight = Math.min(heightOf(a), heightOf(b));
  const maxHeight = Math.max(heightOf(a), heightOf(b));
  const overlap = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top);
  const centres = Math.abs(centreOf(a) - centreOf(b));
  return overlap > 0.5 * minHeight && centres <= 0.6 * minHeight && minHeight / maxHeight >= 0.5;
}

const centreOf = (box: DetectionBox) => (box.top + box.bottom) / 2;
const heightOf = (box: DetectionBox) => box.bottom - box.top;
