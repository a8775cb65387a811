/** What the title rules read of a recognised line: its text, its place on the page, how sure the recogniser was. */
export type ScannedLine = {
  text: string;
  frame: { y: number; height: number };
  conf: number | null;
};

const MIN_TITLE_LEN = 3;
const MIN_LETTERS = 3;
const HARD_LINE_LIMIT = 300;
const TITLE_ZONE_LINES = 12;
const BODY_LINE_LEN = 120;
const CONF_WINDOW = 0.12;
const TITLE_MAX_SOFT = 70;
const MAX_GLUED_LINES = 3;

const APPROVAL_RE = /утвержд|согласовано/i;
const STAMP_RE = /^(?:печать|подпись|копия|оригинал|выписка|м\.?п\.?)$/i;
const NUMERIC_DATE_RE = /^\d{1,2}[./-]\d{1,2}[./-]\d{2,4}\s*(?:г\.?)?$/;
const WORDED_DATE_RE =
  /^\d{0,2}\s*(?:январ|феврал|март|апрел|май|мая|июн|июл|август|сентябр|октябр|ноябр|декабр)[а-яё]*\s*\d{2,4}\s*(?:год[ау]?|г\.?)?$/i;
const DATE_HEAD_RE = /^\d{1,2}[./-]\d{1,2}[./-]\d{2,4}[.)]?(?:\s|$)/;
const SECTION_WORD_RE = /^(?:раздел|глава|статья|пункт)(?![\p{L}\d_])/iu;
const JUNK_RE = /^[\d\s./-]+$/;
/** The longest line that is an approval mark and nothing else. */
const APPROVAL_MAX_LEN = 12;
// A point within a date or after an initial or a short abbreviation ("г.", "им.") ends no sentence.
const SENTENCE_END_RE = /[!?]|(?<!(?<!\p{L})\p{L}{1,2})\.(?!\S|\s\d)/u;
const MIN_SENTENCE_LEN = 10;
/**
 * How sure the recogniser is of a letter, on average over a page. Poor print reaches 0.85 with one letter in ten wrong. A page on
 * its side or head stays below 0.84, a photograph below 0.6: what they give are no words.
 */
const LEAST_SURENESS = 0.85;

/** Whether what was recognised on a page may be gibberish, which is no title. */
export function isDoubtful(lines: Pick<ScannedLine, "text" | "conf">[]) {
  const marginOf = ({ text, conf }: (typeof lines)[number]) =>
    text.length * ((conf ?? LEAST_SURENESS) - LEAST_SURENESS);
  return lines.reduce((margin, line) => margin + marginOf(line), 0) < 0;
}

/** The title proposed for plain text: what its first lines say, without an approval mark, stamp words and dates. */
export function suggestTitle(text: string, { maxLen = 100, maxLines = 2, headBudget = 600 } = {}) {
  const collected: string[] = [];
  let total = 0;
  let skipNext = false;

  for (const rawLine of text.split("\n")) {
    if (collected.length >= maxLines || total >= headBudget) break;
    const line = rawLine.trim();
    if (!line) continue;
    if (skipNext) {
      skipNext = false;
      continue;
    }
    if (APPROVAL_RE.test(line) && collected.length === 0) {
      // The post of the one who approves stands on the next line.
      skipNext = true;
      continue;
    }
    if (isDateOnly(line) || STAMP_RE.test(line)) continue;
    if (line.length > BODY_LINE_LEN) {
      if (collected.length === 0) collected.push(line.slice(0, BODY_LINE_LEN));
      break;
    }
    if (JUNK_RE.test(line)) continue;
    if (isSectionStart(line)) break;
    collected.push(line);
    total += line.length;
  }

  const [first = ""] = collected;
  const title = oneLine(first.length < 10 ? collected.join(" ") : first);
  return cutTitle(collected.length === 1 ? firstSentence(title) : title, maxLen);
}

/** The title proposed for a recognised page, from the clearest lines near its top. */
export function suggestTitleFromLines(lines: ScannedLine[], { maxLen = 100 } = {}) {
  const readable = lines
    .filter(({ text, frame }) => text && frame.height > 0)
    .map((line) => ({ ...line, text: line.text.trim() }));
  const candidates = withoutApprovals(readable).filter(({ text }) => canBeTitle(text));
  const [first] = candidates;
  if (!first) return null;

  const { best, pool } = chooseBest(candidates, titleZone(candidates, first));
  return cutTitle(firstSentence(glueLines(best, pool, maxLen)), maxLen);
}

function canBeTitle(text: string) {
  const letters = text.match(/[A-Za-zА-Яа-яЁё]/g)?.length ?? 0;
  return (
    text.length >= MIN_TITLE_LEN &&
    text.length <= HARD_LINE_LIMIT &&
    letters >= MIN_LETTERS &&
    !JUNK_RE.test(text) &&
    !isDateOnly(text) &&
    !STAMP_RE.test(text) &&
    !isSectionStart(text) &&
    !SECTION_WORD_RE.test(text)
  );
}

/** Leaves out approval marks and the row after them, which holds the post and name of the one who approves. */
function withoutApprovals(lines: ScannedLine[]) {
  let isAfterMark = false;
  let row: ScannedLine["frame"] | null = null;
  return lines.filter(({ text, frame }) => {
    if (APPROVAL_RE.test(text) && text.length <= APPROVAL_MAX_LEN) {
      isAfterMark = true;
      return false;
    }
    if (isAfterMark) row = frame;
    isAfterMark = false;
    return !row || Math.abs(frame.y - row.y) > 0.5 * row.height;
  });
}

function titleZone(candidates: ScannedLine[], first: ScannedLine) {
  const bodyStart = candidates.findIndex(({ text }) => text.length > BODY_LINE_LEN);
  const head = bodyStart < 0 ? candidates : candidates.slice(0, bodyStart);
  return head.length > 0 ? head.slice(0, TITLE_ZONE_LINES) : [first];
}

/** The line that the title starts from, and the lines that may continue it. */
function chooseBest(candidates: ScannedLine[], zone: ScannedLine[]) {
  if (zone.every(({ conf }) => conf === null)) {
    const best = zone.reduce((tallest, line) => {
      const { y, height } = tallest.frame;
      const isBetter = line.frame.height > height || (line.frame.height === height && line.frame.y < y);
      return isBetter ? line : tallest;
    });
    return { best, pool: zone };
  }

  const zoneConf = bestConf(zone);
  const clear = zone.filter((line) => confOf(line) >= zoneConf - CONF_WINDOW);
  const titleLike = clear.filter(({ text }) => text.length <= TITLE_MAX_SOFT);
  const pool = titleLike.length > 0 ? titleLike : clear;

  const outside = candidates.filter((line) => !zone.includes(line));
  const outsideConf = bestConf(outside);
  const best =
    outsideConf > zoneConf + 0.15
      ? topmost(outside.filter((line) => confOf(line) >= outsideConf - 0.02))
      : topmost(pool);
  return { best, pool };
}

/** Adds the lines that stand right below the best one, as a long title runs over several lines. */
function glueLines(best: ScannedLine, pool: ScannedLine[], maxLen: number) {
  let title = oneLine(best.text);
  let current = best;
  let count = 1;
  const others = pool.filter((line) => line !== best).sort((a, b) => a.frame.y - b.frame.y);
  for (const line of others) {
    if (count === MAX_GLUED_LINES) break;
    const { y, height } = current.frame;
    if (line.frame.y < y) continue;
    if (line.frame.y - (y + height) > Math.max(6, 0.6 * height)) break;
    const longer = `${title} ${oneLine(line.text)}`;
    if (longer.length > maxLen) break;
    title = longer;
    current = line;
    count += 1;
  }
  return title;
}

function isDateOnly(line: string) {
  return NUMERIC_DATE_RE.test(line) || WORDED_DATE_RE.test(line);
}

function isSectionStart(line: string) {
  return /^\d+[.)]/.test(line) && !DATE_HEAD_RE.test(line);
}

function firstSentence(title: string) {
  const end = title.search(SENTENCE_END_RE);
  return end >= MIN_SENTENCE_LEN ? title.slice(0, end).trim() : title;
}

function cutTitle(title: string, maxLen: number) {
  const cut = title.length > maxLen ? `${title.slice(0, maxLen - 1).trimEnd()}…` : title;
  return cut || null;
}

function oneLine(text: string) {
  return text.replace(/\s+/g, " ").trim();
}

function confOf(line: ScannedLine) {
  return line.conf ?? 0;
}

function bestConf(lines: ScannedLine[]) {
  return Math.max(-1, ...lines.map(confOf));
}

function topmost(lines: ScannedLine[]) {
  return lines.reduce((top, line) => (line.frame.y < top.frame.y ? line : top));
}
