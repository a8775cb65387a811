/** A fence with all that it holds, also before its end has come, and code within a line. */
const CODE = /^[ \t]*```[^\n]*(?:\n(?![ \t]*```\s*$)[^\n]*)*(?:\n[^\n]*)?|`[^`\n]+`/;

/** Each part of a text is looked through once, whatever it holds: where an attempt fails, none begins a step further. */
const CITATION = outsideCode(/(?<![ \t])[ \t]*\((?=[^()]*?\b[Cc]hunks?\s+\d+\s*,\s*\d)[^()]*\)/gm);
const BARE_CITATION = outsideCode(/\b[Cc]hunks?\s+\d+(?:\s*,\s*\d+)+/gm);
const NEEDLESS_BLANKS = outsideCode(/(?<=[ \t])[ \t]+|[ \t]+$/gm);
const HAS_PART_MARKER = /part[ \t]+\d/i;
const PART_HEADING = outsideCode(/^[ \t]{0,3}#{1,6}[ \t]*part[ \t]+\d+[ \t]*$/gim);
const CHAPTER_MARK = outsideCode(/^[ \t]*■[ \t]/gm);
const NEEDLESS_LINES = outsideCode(/(?<=\n\n)\n+/gm);

/** Code stays as it was written: it is the first group of a match, which goes back to its place. */
export function outsideCode({ source, flags }: RegExp) {
  return new RegExp(`(${CODE.source})|${source}`, flags);
}

/** What people see and hear of an answer. */
export function cleanAnswer(text: string) {
  return stripPartMarkers(showChapters(stripChunkCitations(text)));
}

/** Takes out where the model says which pieces of documents it has read. A single number may be what it speaks of. */
export function stripChunkCitations(text: string) {
  return text.replace(CITATION, "$1").replace(BARE_CITATION, "$1").replace(NEEDLESS_BLANKS, "$1");
}

/** Takes out the marks by which the server puts an answer together from its parts. */
export function stripPartMarkers(text: string) {
  if (!HAS_PART_MARKER.test(text)) return text;
  return text.replace(PART_HEADING, "$1").replace(NEEDLESS_LINES, "$1");
}

/** Titles of chapters come with a mark of their own, which the model also writes by itself. All of them are headings. */
export function showChapters(text: string) {
  return text.replace(CHAPTER_MARK, (_, code?: string) => code ?? "## ");
}
