import { fixMojibake } from "./fixMojibake.ts";
import { isJunkFileName, withoutExtension } from "./junkName.ts";

const TITLE_CAP = 200;
const STEM_CAP = 120;
const LONG_LINE = 120;

// JavaScript's \b knows Latin letters only; this one ends a Russian word as well.
const WORD_END = "(?![\\p{L}\\d_])";

const JUNK_PREFIXES_RE = /^(?:(?:скачать|download|прочитать|копия|читать далее|read more)[\s:.—-]*)+/i;
const GARBAGE_CHAR_RE = /[^\p{L}\p{N}\s.,:()/'"«»№+&-]/gu;

const STAMP_RE2 = new RegExp(
  [
    "дата\\s+печати",
    "распечатан",
    "рабочий\\s+экземпляр",
    "контрольный\\s+экземпляр",
    "подлинник",
    "копия\\s+верна",
    `(?<![\\p{L}\\d_])белгим${WORD_END}`,
    "национальный\\s+правовой\\s+интернет-портал",
    "интернет-портал\\s+правовой",
    "page\\s+\\d+\\s+of\\s+\\d+",
    "логотип",
    "iso\\s*/\\s*tc",
    "секретариат",
    "окончание\\s+голосования",
    "начало\\s+голосования",
    "номер\\s+для\\s+ссылки",
    "регистрационн",
    "^№\\s*\\d",
  ].join("|"),
  "iu",
);
const FORM_FIELD_RE = new RegExp(
  `^(?:ф\\.?\\s?и\\.?\\s?о|тел${WORD_END}|e-?mail|web-?сайт|iban|bic(?![a-z\\d_])|унп${WORD_END}|окпо|окдп|дата\\s)`,
  "iu",
);
const POSTAL_RE = /^\d{6}\s*,/;
const URL_RE = /https?:\/\/|www\.|[a-z\d-]\.(?:com|by|ru|org|net)(?![a-z\d_])/i;
const APPROVAL_START_RE = /^(?:утвержд|согласован)/i;
const APPROVAL_RE2 = new RegExp(
  [
    "^утвержд(?:а|ен)",
    "^согласован",
    "^решением",
    "(?<![a-zà-ÿ])ректор",
    "заместител|директор|министр|заведующ|руководител|начальник|председател|уполномочен",
    "главн[а-яё]*\\s+врач",
    "гл\\.?\\s*врач",
  ].join("|"),
  "i",
);
const NAME_LINE_RE =
  /^(?:[А-ЯЁA-Z][а-яёa-z]+\s+[А-ЯЁA-Z]\.\s?[А-ЯЁA-Z]\.|[А-ЯЁA-Z]\.\s?[А-ЯЁA-Z]\.\s+[А-ЯЁ][а-яё]+)/;
const INITIALS_RE = /[А-ЯЁA-Z]\.\s?[А-ЯЁA-Z]\./;
const DATE_LINE_RE =
  /^(?:от\s+)?\d{1,2}\s*(?:января|февраля|марта|апреля|мая|июня|июля|августа|сентября|октября|ноября|декабря)\s+\d{4}/i;
const NUM_ONLY_RE = /^[\d\s./№()-]+$/;
const SECTION_START_RE =
  /^(?:\d+[.)]|раздел|глава|статья|пункт|подраздел|section|chapter|part|содержание|оглавление|contents)/i;
// In the head of a table a word stands behind the sign, elsewhere the number of a document.
const TABLE_HEAD_RE = /^№\s*(?:п\S?п|\p{Lu}\p{L}{2,}(?![\p{L}\d/-]))/u;
// A point before a digit stands within a date or a number.
const SENTENCE_END_RE = /[!?…]|\.(?!\s?\d)/g;
// A short abbreviation ("г.", "шт.") may end a title. All contracts begin with a sentence that ends in a colon.
const SENTENCE_RE = /^\p{Lu}.*(?:[!?…]|(?<!(?<!\p{L})\p{L}{1,2})\.|следующем:)[»”")]*$/u;
const FORM_MARKER_RE =
  /(?:унп|окпо|окдп)[\s:]+|пол:\s*(?:муж|жен)|дата\s+рождения|референсные\s+значения|тел(?:ефон)?\s*[.:]|e-?mail/gi;

/**
 * The title proposed for a document with a text layer, at most 200 characters; the empty text when neither its
 * first page nor its metadata nor its file name says what it is about.
 */
export function suggestDocumentTitle(pages: string[][], { name = "", metaTitle = "" } = {}) {
  const firstPage = pages.find((lines) => lines.length > 0) ?? [];
  const isForm = (firstPage.join(" ").match(FORM_MARKER_RE)?.length ?? 0) >= 2;
  const title =
    collectTitleLines(isForm ? [] : firstPage)
      .join(" ")
      .trim() ||
    cleanMetaTitle(metaTitle) ||
    titleFromFileName(name);
  return capToSentence(title);
}

/** The lines at the top of a page that make up its title: no letterhead, approval block, address or date. */
export function collectTitleLines(lines: string[], maxChars = 600) {
  const taken: string[] = [];
  let total = 0;
  let inApprovalBlock = false;

  for (const [index, rawLine] of lines.entries()) {
    const line = prepareLine(rawLine);
    if (!line) continue;
    if (isTableHeadAt(index, lines)) break;
    if (STAMP_RE2.test(line) || FORM_FIELD_RE.test(line) || POSTAL_RE.test(line) || URL_RE.test(line))
      continue;
    const isApproval: boolean = inApprovalBlock || APPROVAL_START_RE.test(line);
    if (taken.length > 0 && !isApproval && isSentenceAt(index, lines)) break;
    if (APPROVAL_RE2.test(line) || NAME_LINE_RE.test(line)) {
      inApprovalBlock = isApproval;
      continue;
    }
    if (inApprovalBlock && !DATE_LINE_RE.test(line) && !isCapsTitleLine(line)) continue;
    inApprovalBlock = false;
    if (INITIALS_RE.test(line) || DATE_LINE_RE.test(line) || NUM_ONLY_RE.test(line)) continue;
    if (looksGarbled(line)) continue;

    const text = cleanTitleText(line);
    if (text.length <= 1) continue;
    if (taken.length === 0 && /^\p{Ll}/u.test(text)) continue;
    if (SECTION_START_RE.test(line) || line.length > LONG_LINE) break;
    if (text.length >= 3 && taken.join(" ").toUpperCase().includes(text.toUpperCase())) continue;

    taken.push(text);
    total += text.length + 1;
    if (total >= maxChars) break;
  }
  return taken;
}

/** Some readers make a line of each cell. */
function isTableHeadAt(index: number, lines: string[]) {
  const [head = "", ...rows] = lines.slice(index).map((line) => line.trim());
  return head === "№" ? rows.some((row) => /^1\.?$/.test(row)) : TABLE_HEAD_RE.test(head);
}

/** Whether a line begins a sentence, which may run on over those behind it that begin with a small letter. */
export function isSentenceAt(index: number, lines: string[]) {
  const end = lines.findIndex((line, at) => at > index && !/^\s*\p{Ll}/u.test(line));
  const [first = "", ...others] = lines.slice(index, end < 0 ? undefined : end).map(prepareLine);
  return !isCapsTitleLine(first) && SENTENCE_RE.test([first, ...others].join(" "));
}

export function cleanTitleText(text: string) {
  return text.trim().replace(JUNK_PREFIXES_RE, "").replace(/\s+/g, " ").trim();
}

/** Whether the text looks like a broken encoding or like data that is no text at all. */
export function looksGarbled(text: string) {
  if (text.includes("\\") || [...text].some((char) => char < " " || char === "\u007f")) return true;
  const length = text.replace(/\s+/g, "").length;
  return length > 0 && (text.match(GARBAGE_CHAR_RE)?.length ?? 0) / length > 0.15;
}

export function isCapsTitleLine(text: string) {
  const letters = text.match(/\p{L}/gu) ?? [];
  const capitals = letters.filter(
    (letter) => letter !== letter.toLowerCase() && letter === letter.toUpperCase(),
  );
  return letters.length >= 6 && capitals.length / letters.length >= 0.7;
}

/** Shortens a text to its last whole sentence within the cap or, when that would leave too little, to whole words. */
export function capToSentence(text: string, cap = TITLE_CAP) {
  const whole = text.trim();
  if (whole.length <= cap) return whole;
  const head = whole.slice(0, cap);
  const marks = [...whole.matchAll(SENTENCE_END_RE)].map(({ index }) => index);
  const sentenceEnd = marks.findLast((index) => index < cap) ?? -1;
  if (sentenceEnd >= 0.4 * cap) return head.slice(0, sentenceEnd + 1).trim();
  const lastBlank = head.lastIndexOf(" ");
  if (lastBlank < 0) return head;
  return head
    .slice(0, lastBlank)
    .replace(/[,.;:—-]+$/, "")
    .trim();
}

export function cleanFilenameStem(name: string) {
  const fileName = name.slice(Math.max(name.lastIndexOf("/"), name.lastIndexOf("\\")) + 1);
  const stem = decodePercentEscapes(withoutExtension(fileName))
    .replace(/\s*[([]\d+[)\]]\s*$/, "")
    .replace(/_+/g, " ")
    .replace(/\s+/g, " ");
  return cleanTitleText(stem).slice(0, STEM_CAP).trim();
}

/** The title from a document's metadata; the empty text when an office program left something useless there. */
export function cleanMetaTitle(metaTitle: string) {
  const title = metaTitle
    .trim()
    .replace(/\.[a-z\d]{1,5}$/i, "")
    .trim();
  const isUseless =
    /^(?:untitled$|ошибка!)/i.test(title) ||
    looksGarbled(title) ||
    /^[\da-f]{8,}$/i.test(title.replace(/[<>\s]+/g, ""));
  return isUseless ? "" : cleanTitleText(title);
}

/** The empty text when the name says nothing about the content. */
export function titleFromFileName(name: string) {
  const stem = cleanFilenameStem(name);
  return stem && !isJunkFileName(`${stem}.x`) ? stem : "";
}

function prepareLine(line: string) {
  return fixMojibake(line.trim())
    .replace(/_{2,}/g, " ")
    .replace(/\s+/g, " ")
    .trim()
    .replace(/^[*•·▪‣–—]+\s*/, "");
}

function decodePercentEscapes(stem: string) {
  try {
    return decodeURIComponent(stem);
  } catch {
    // An ordinary per cent sign in a name is no escape.
    return stem;
  }
}
