const CITATION = /[ \t]*\((?:[^()]*\b)?[Cc]hunks?\s+\d+(?:\s*,\s*\d+)+[^()]*\)/g;
const BARE_CITATION = /\b[Cc]hunks?\s+\d+(?:\s*,\s*\d+)+/g;
const HAS_PART_MARKER = /■|part[ \t]+\d/i;
const MARKED_LINE = /^[ \t]*■[ \t].*$/gm;
const PART_HEADING = /^[ \t]{0,3}#{1,6}[ \t]*part[ \t]+\d+[ \t]*$/gim;

/** Takes out where the model says which pieces of documents it has read. A single number may be what it speaks of. */
export function stripChunkCitations(text: string) {
  return (
    text
      .replace(CITATION, "")
      .replace(BARE_CITATION, "")
      // What begins a line is the indentation of code.
      .replace(/(?<=\S)[ \t]{2,}/g, " ")
      .replace(/[ \t]+$/gm, "")
  );
}

/** Takes out the marks by which the server puts an answer together from its parts. */
export function stripPartMarkers(text: string) {
  if (!HAS_PART_MARKER.test(text)) return text;
  return text
    .replace(MARKED_LINE, "")
    .replace(PART_HEADING, "")
    .replace(/\n{3,}/g, "\n\n");
}
