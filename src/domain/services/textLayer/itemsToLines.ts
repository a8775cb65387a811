import { fixMojibake } from "../../utils/fixMojibake.ts";

/**
 * A piece of text as a PDF reader places it. `transform` begins with the direction in which the text runs and ends with
 * its origin, y upwards.
 */
export type TextItem = { str: string; transform: number[]; width: number; height: number };

type Segment = { x: number; width: number | null; height: number; text: string };
type Row = { y: number; segments: Segment[] };
/** A stretch of the page's width where the gaps between pieces end, and the rows whose gap there is wide. */
type Zone = { x0: number; x1: number; wideRows: Set<Row> };

const LINE_TOO_LONG = 200;
const COLUMN_GAP_EM = 2;
const COL_ZONE_MERGE_PT = 3;
const COL_ZONE_CONFIRM_ROWS = 3;
const COL_ZONE_BAND_PT = 18;
const LIST_NUMBER_RE = /^\d{1,2}\s*[.)]?$/;

/** Puts the pieces of one page into lines in reading order; a row that crosses columns gives a line for each. */
export function itemsToLines(items: TextItem[]) {
  const rows = groupRows(items);
  const isInColumnZone = findColumns(rows, COL_ZONE_MERGE_PT);
  const isInColumnBand = findColumns(rows, COL_ZONE_BAND_PT);

  const chunks: Segment[][] = [];
  for (const { segments } of rows) {
    let chunk: Segment[] = [];
    chunks.push(chunk);
    for (const segment of segments) {
      const previous = chunk.at(-1);
      const gap = previous ? gapBetween(previous, segment) : null;
      if (gap !== null) {
        const { x, height } = segment;
        const isInZone = isInColumnZone(x);
        const isWide = gap > COLUMN_GAP_EM * height && (isInZone || isInColumnBand(x));
        const isApart = isInZone && (gap > 0.5 * height || gap < -2);
        if (isWide || (isApart && !isListNumber(chunk))) {
          chunk = [];
          chunks.push(chunk);
        }
      }
      chunk.push(segment);
    }
  }
  return chunks.map(chunkText).filter((line) => line !== "");
}

/** Whitespace runs made one blank, without the blanks at the ends, of a bearable length. */
export function cleanLine(text: string) {
  return text.replace(/\s+/g, " ").trim().slice(0, LINE_TOO_LONG);
}

/** Joins letter-spaced capitals to words and sets the blanks that scanning programs swallow after a point. */
export function fixScannerArtifacts(line: string) {
  return line
    .replace(/(?<=^| )[А-ЯЁ](?: [А-ЯЁ])+(?= |$)/g, (letters) => letters.replaceAll(" ", ""))
    .replace(/(?<=[\dа-яёa-z])\.(?=[А-ЯЁA-Z])/g, ". ")
    .replace(/ {2,}/g, " ")
    .trim();
}

/** The rows of the page from the top, each with its pieces from the left. */
function groupRows(items: TextItem[]) {
  const rows: Row[] = [];
  const placeUpright = uprightPlaces(items);
  for (const { str, transform, width, height: itemHeight } of items) {
    const text = cleanLine(str);
    const { x, y } = placeUpright(transform);
    if (!text || !Number.isFinite(y)) continue;
    const height = itemHeight > 0 ? itemHeight : 10;
    const segment = { x, width: width > 0 ? width : null, height, text };

    const row = rows.find((other) => Math.abs(other.y - y) <= Math.max(2, 0.5 * height));
    if (row) {
      row.y += (y - row.y) / (row.segments.length + 1);
      row.segments.push(segment);
    } else {
      rows.push({ y, segments: [segment] });
    }
  }
  for (const row of rows) row.segments.sort((a, b) => a.x - b.x);
  return rows.sort((a, b) => b.y - a.y);
}

/** Turns places so that most of the text runs from left to right: pages that lie on their side are shown turned. */
function uprightPlaces(items: TextItem[]) {
  const lengthsByQuarterTurn = [0, 0, 0, 0];
  for (const { str, transform } of items) {
    const [a = 1, b = 0] = transform;
    const quarterTurns = (Math.round(Math.atan2(b, a) / (Math.PI / 2)) + 4) % 4;
    lengthsByQuarterTurn[quarterTurns] = (lengthsByQuarterTurn[quarterTurns] ?? 0) + str.trim().length;
  }
  const quarterTurns = lengthsByQuarterTurn.indexOf(Math.max(...lengthsByQuarterTurn));
  return ([, , , , x = Number.NaN, y = Number.NaN]: number[]) => {
    if (quarterTurns === 1) return { x: y, y: -x };
    if (quarterTurns === 2) return { x: -x, y: -y };
    if (quarterTurns === 3) return { x: -y, y: x };
    return { x, y };
  };
}

/** Answers whether a place lies where several rows have a wide gap, which is how columns show. */
function findColumns(rows: Row[], reachPt: number) {
  const hits = rows
    .flatMap((row) =>
      row.segments.slice(1).map((segment, index) => {
        const previous = row.segments[index];
        return {
          row,
          x: segment.x,
          height: segment.height,
          gap: previous ? gapBetween(previous, segment) : null,
        };
      }),
    )
    .filter((hit) => hit.gap !== null)
    .sort((a, b) => a.x - b.x);

  const zones: Zone[] = [];
  for (const { row, x, height, gap } of hits) {
    let zone = zones.at(-1);
    if (!zone || x > zone.x1 + reachPt) {
      zone = { x0: x, x1: x, wideRows: new Set() };
      zones.push(zone);
    }
    zone.x1 = x;
    if (gap !== null && gap > COLUMN_GAP_EM * height) zone.wideRows.add(row);
  }
  const columns = zones.filter(({ wideRows }) => wideRows.size >= COL_ZONE_CONFIRM_ROWS);
  return (x: number) =>
    columns.some(({ x0, x1 }) => x >= x0 - COL_ZONE_MERGE_PT && x <= x1 + COL_ZONE_MERGE_PT);
}

/** The space between two neighbours; null when the width of the left one is not known. */
function gapBetween(left: Segment, right: Segment) {
  if (left.width === null) return null;
  const gap = right.x - (left.x + left.width);
  return Number.isFinite(gap) ? gap : null;
}

/** A number at the left of its list item is no column of its own. */
function isListNumber(chunk: Segment[]) {
  return LIST_NUMBER_RE.test(
    chunk
      .map(({ text }) => text)
      .join("")
      .trim(),
  );
}

function chunkText(chunk: Segment[]) {
  let text = "";
  for (const [index, segment] of chunk.entries()) {
    const previous = chunk[index - 1];
    if (previous) {
      const gap = gapBetween(previous, segment);
      if (gap === null || gap > Math.max(0.75, 0.15 * segment.height)) text += " ";
    }
    text += segment.text;
  }
  return fixMojibake(fixScannerArtifacts(cleanLine(text)));
}
