import type { OcrLine } from "../../utils/ocrLine.ts";

const MAX_LINES = 40;

/** What the screens show of a page, and titles are proposed from: its first lines that say anything. */
export function textHead(lines: string[]) {
  return lines.filter((line) => line.trim()).slice(0, MAX_LINES);
}

export function recognisedHead(lines: OcrLine[]) {
  return textHead(lines.map(({ text }) => text));
}
