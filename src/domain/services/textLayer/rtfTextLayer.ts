/*
 * Turns RTF source into its first lines of readable text. One pass over the tokens keeps a stack
 * of groups, since an opening brace inherits the settings around it and a closing one restores
 * them. Tokens in shown groups are translated by `tokenText`, and the substitutes that follow a
 * Unicode character are dropped on the way.
 */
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
  ...["tab", "cell", "nestcell"].map((word) => [word, " "] as const),
  ["emdash", "—"],
  ["endash", "—"],
  ["bullet", "•"],
]);
const SYMBOL_TEXTS = new Map([
  ["\\", "\\"],
  ["~", " "],
  ["_", "-"],
  // A Mac ends its paragraphs with a backslash at the end of the line.
  ["\n", "\n"],
  ["\r", "\n"],
]);

/**
 * The order of the alternatives matters: a hex byte and a control word must be tried before the
 * single symbol. The `s` flag lets a backslash before a line break count as a symbol, and the
 * blank that ends a control word is swallowed with it.
 */
const TOKEN_RE =
  /[{}]|\\'(?<byte>[\da-f]{2})|\\(?<word>[a-z]+)(?<number>-?\d+)? ?|\\(?<symbol>.)|(?<plain>[^\\{}]+)/gis;

type Group = {
  isShown: boolean;
  /** How many characters for readers without Unicode follow each Unicode one. */
  fallbackLength: number;
};

/** The first lines of an RTF file, given one character per byte. */
export function extractRtfLines(rtf: string) {
  let text = "";
  let group: Group = { isShown: true, fallbackLength: 1 };
  const outerGroups: Group[] = [];
  let fallbackToSkip = 0;

  for (const { 0: token, index, groups: parts = {} } of rtf.matchAll(TOKEN_RE)) {
    if (token === "{") {
      outerGroups.push(group);
      const isShown = group.isShown && !isSkippedDestination(rtf.slice(index + 1, index + 40));
      group = { ...group, isShown };
      fallbackToSkip = 0;
    } else if (token === "}") {
      // A surplus closing brace leaves the current group in force.
      group = outerGroups.pop() ?? group;
      fallbackToSkip = 0;
    } else if (parts.word === "uc") {
      group.fallbackLength = Number(parts.number ?? 1);
    } else if (group.isShown) {
      const content = tokenText(token, parts);
      // An escape or a control word counts as one character here, whatever it stands for.
      const length = parts.plain ? content.length : 1;
      if (fallbackToSkip < length) text += content.slice(fallbackToSkip);
      fallbackToSkip = parts.word === "u" ? group.fallbackLength : Math.max(0, fallbackToSkip - length);
    }
  }
  return firstLines(text);
}

function isSkippedDestination(head: string) {
  // A group that starts with `\*` is hidden whatever its name.
  return /^\\\*\\?[a-z]/i.test(head) || RTF_SKIP_DESTS.has(/^\\([a-z]+)/i.exec(head)?.[1] ?? "");
}

function tokenText(token: string, { byte, word, number, symbol }: Record<string, string | undefined>) {
  if (byte) {
    const code = Number.parseInt(byte, 16);
    return code < 128 ? String.fromCharCode(code) : CP1251_HIGH.charAt(code - 128);
  }
  if (word === "u") {
    const code = Number(number);
    // Numbers are written as signed 16-bit values, so codes above 32,767 come negative: -4000
    // stands for 61,536.
    return charOf(code < 0 ? code + 65_536 : code);
  }
  if (word) return WORD_TEXTS.get(word) ?? "";
  if (symbol) return SYMBOL_TEXTS.get(symbol) ?? "";
  // Raw line breaks in the source are no text; removed here, they do not count as skipped
  // substitutes either.
  return token.replace(/[\r\n\t]/g, "");
}
