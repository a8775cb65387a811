export const MAX_LINES_PER_PAGE = 40;
const MAX_PAGES = 3;
const MAX_CHARS = 24_000;
const MAX_LINE = 400;
const MAX_CELL = 200;

/** The first lines of a text that say anything. */
export function firstLines(text: string) {
  return plainLines(text).take(MAX_LINES_PER_PAGE).map(cutLine).toArray();
}

/** Adds the lines of the paragraphs until there are enough of them or the text is long enough. */
export function collectParagraphs(lines: string[], paragraphs: Iterable<string>, maxLines: number) {
  let chars = 0;
  for (const paragraph of paragraphs) {
    for (const line of plainLines(paragraph)) {
      lines.push(cutLine(line));
      chars += line.length;
      if (lines.length === maxLines || chars >= MAX_CHARS) return;
    }
  }
}

/** Adds the first lines of the first sources that have any, a page for each. */
export function collectPages(
  pages: string[][],
  sources: string[],
  readLines: (source: string) => IteratorObject<string>,
) {
  for (const source of sources) {
    if (pages.length === MAX_PAGES) return;
    const page = readLines(source)
      .filter((line) => line !== "")
      .take(MAX_LINES_PER_PAGE)
      .toArray();
    if (page.length > 0) pages.push(page);
  }
}

/** The cells of a table's row as one line; the empty text when none says anything. */
export function rowLine(cells: string[]) {
  const texts = cells.map(oneLine).filter((text) => text !== "");
  return cutLine(texts.map((text) => text.slice(0, MAX_CELL)).join("; "));
}

/** A hyphen at which no line breaks is a hyphen like any other. */
export function oneLine(text: string) {
  return text.replaceAll("\u2011", "-").replace(/\s+/g, " ").trim();
}

export function cutLine(line: string) {
  return line.slice(0, MAX_LINE);
}

function* plainLines(text: string) {
  for (const line of text.split("\n")) {
    const plain = oneLine(line);
    if (plain) yield plain;
  }
}
