import { CP1251_HIGH } from "../../utils/cp1251.ts";
import { firstLines } from "./officeLines.ts";
import { charOf } from "./officeXml.ts";

const RTF_SKIP_DESTS = new Set(
  (
    "fonttbl colortbl stylesheet info pict object themedata colorschememapping listtable listoverridetable " +
    "generator field shpinst nonshppict panose fname"
  ).split(" "),
);
const WORD_TEXTS = new Map([
  ...["par", "line", "page", "sect", "row"].map((word) => [word, "\n"] as const),
  ...["lquote", "rquote", "ldblquote", "rdblquote"].map((word) => [word, '"'] as const),
  ["tab", " "],
  ["emdash", "—"],
  ["endash", "—"],
  ["bullet", "•"],
]);
const SYMBOL_TEXTS = new Map([
  ["\\", "\\"],
  ["~", " "],
]);

const TOKEN_RE = new RegExp(
  [
    "[{}]",
    "\\\\'(?<byte>[\\da-f]{2})",
    // Behind a Unicode character stands what a reader without Unicode would show.
    "\\\\u(?<unicode>-?\\d+) ?(?:\\\\'[\\da-f]{2}|\\\\[a-z]+(?:-?\\d+)? ?|[^{}])?",
    "\\\\(?<word>[a-z]+)(?:-?\\d+)? ?",
    "\\\\(?<symbol>.)",
    "[^\\\\{}]+",
  ].join("|"),
  "gis",
);

/** The first lines of an RTF file, given one character per byte. */
export function extractRtfLines(rtf: string) {
  let text = "";
  let openGroups = 1;
  let skipDepth: number | null = null;

  for (const { 0: token, index, groups = {} } of rtf.matchAll(TOKEN_RE)) {
    if (token === "{") {
      if (skipDepth === null && isSkippedDestination(rtf.slice(index + 1, index + 40)))
        skipDepth = openGroups;
      openGroups += 1;
    } else if (token === "}") {
      openGroups = Math.max(0, openGroups - 1);
      if (skipDepth !== null && openGroups <= skipDepth) skipDepth = null;
    } else if (skipDepth === null) {
      text += tokenText(token, groups);
    }
  }
  return firstLines(text);
}

function isSkippedDestination(head: string) {
  return /^\\\*\\?[a-z]/i.test(head) || RTF_SKIP_DESTS.has(/^\\([a-z]+)/i.exec(head)?.[1] ?? "");
}

function tokenText(token: string, { byte, unicode, word, symbol }: Record<string, string | undefined>) {
  if (byte) {
    const code = Number.parseInt(byte, 16);
    return code < 128 ? String.fromCharCode(code) : CP1251_HIGH.charAt(code - 128);
  }
  if (unicode) {
    const code = Number(unicode);
    return charOf(code < 0 ? code + 65_536 : code);
  }
  if (word) return WORD_TEXTS.get(word) ?? "";
  if (symbol) return SYMBOL_TEXTS.get(symbol) ?? "";
  return token.replace(/[\r\n\t]/g, "");
}
