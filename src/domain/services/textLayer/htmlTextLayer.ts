/*
 * Turns HTML into its first lines of text and its title by replacing stretches of the source,
 * without building a tree. Unseen parts go first, then tags, and entities are decoded last.
 */
import { cutMetaTitle } from "./metaTitle.ts";
import { firstLines, oneLine } from "./officeLines.ts";
import { unescapeReferences } from "./officeXml.ts";
import { replaceStretches } from "./replaceStretches.ts";

const HTML_ENTITIES = new Map([
  ["nbsp", " "],
  ["mdash", "—"],
  ["ndash", "–"],
  ["laquo", "«"],
  ["raquo", "»"],
  ["hellip", "…"],
  ["quot", '"'],
  ["amp", "&"],
  ["lt", "<"],
  ["gt", ">"],
  ["copy", "©"],
  ["reg", "®"],
  ["trade", "™"],
  ["middot", "·"],
  ["bull", "•"],
  ["eacute", "é"],
  ["uuml", "ü"],
  ["ouml", "ö"],
  ["auml", "ä"],
  ["szlig", "ß"],
]);

/**
 * These go with all they contain; replacing only the tags would leave scripts and styles as text.
 */
const UNSEEN = [
  { open: /<head/gi, close: /<\/head>/gi },
  { open: /<!--/g, close: /-->/g },
  { open: /<script/gi, close: /<\/script>/gi },
  { open: /<style/gi, close: /<\/style>/gi },
];
/**
 * Blocks break the line where they close, while a cell's tag gives a space, so a table row stays
 * one line.
 */
const LINE_TAG_RE = /^<\s*(?:br|hr|\/(?:p|div|tr|li|h[1-6]|table|section|article|blockquote))/i;

/** The first lines that a browser would show of a page, and the page's title. */
export function extractHtmlLines(html: string) {
  let body = html;
  for (const { open, close } of UNSEEN) {
    body = replaceStretches(body, { open, close, replace: () => " " });
  }
  const text = replaceStretches(body, {
    open: /</g,
    close: />/g,
    replace: (tag) => (LINE_TAG_RE.test(tag) ? "\n" : " "),
  });
  // Decoded any earlier, &lt;b&gt; would be taken for a tag. The title needs the uncut source, as
  // the head is gone from the body.
  return { metaTitle: pageTitle(html), lines: firstLines(htmlUnescape(text)) };
}

function pageTitle(html: string) {
  const opening = /<title(?:\s[^<>]*)?>/i.exec(html);
  if (!opening) return "";
  const start = opening.index + opening[0].length;
  const length = html.slice(start).search(/<\/title>/i);
  // A title that never closes counts as none.
  return length < 0 ? "" : cutMetaTitle(oneLine(htmlUnescape(html.slice(start, start + length))));
}

function htmlUnescape(text: string) {
  return unescapeReferences(text).replace(
    /&([a-z]+);/gi,
    (entity, name: string) => HTML_ENTITIES.get(name) ?? entity,
  );
}
