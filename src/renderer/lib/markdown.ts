export type InlineSegment = { text: string; code?: true; bold?: true; italic?: true };

export type MarkdownBlock =
  | { type: "h"; level: number; segments: readonly InlineSegment[] }
  | { type: "ul"; segments: readonly InlineSegment[] }
  | { type: "ol"; marker: string; segments: readonly InlineSegment[] }
  | { type: "pre"; text: string }
  | { type: "table"; cells: string[] }
  | { type: "p"; segments: readonly InlineSegment[] };

const INLINE = /`([^`\n]+)`|\*\*([^*\n]+?)\*\*|__([^_\n]+?)__|\*([^*\n]+)\*/g;
const WORD = /[\wА-Яа-яЁё*]/;

const FENCE = /^\s*```/;
const FENCE_END = /^\s*```\s*$/;
// Without the end of the blanks, a long run of them would be tried at each of its lengths.
const HEADING = /^(#{1,6})\s+(?!\s)(.*)$/;
const BULLET = /^\s*[-*+]\s+(?!\s)(.*)$/;
const NUMBERED = /^\s*(\d+)[.)]\s+(?!\s)(.*)$/;
const TABLE_ROW = /^\s*\|.*\|\s*$/;
const TABLE_RULE = /^[\s:|-]+$/;

// A growing answer is parsed again with every word that arrives; most of its lines are then found here.
const parsedTexts = new Map<string, readonly InlineSegment[]>();
const MAX_PARSED_TEXTS = 600;

/** Splits one stretch of text at its emphasis and code. Never empty. */
export function parseInlineMarkdown(text: string | null | undefined): readonly InlineSegment[] {
  if (!text) return [{ text: "" }];
  const known = parsedTexts.get(text);
  if (known) return known;
  const segments = splitInline(text);
  if (parsedTexts.size > MAX_PARSED_TEXTS) parsedTexts.clear();
  parsedTexts.set(text, segments);
  return segments;
}

function splitInline(text: string) {
  const segments: InlineSegment[] = [];
  let end = 0;
  for (const match of text.matchAll(INLINE)) {
    const segment = readSegment(text, match);
    if (!segment) continue;
    if (match.index > end) segments.push({ text: text.slice(end, match.index) });
    segments.push(segment);
    end = match.index + match[0].length;
  }
  if (end < text.length) segments.push({ text: text.slice(end) });
  return segments;
}

function readSegment(text: string, match: RegExpExecArray): InlineSegment | null {
  const [whole, code, stars, underscores, italic = ""] = match;
  if (code) return { text: code, code: true };
  const bold = stars ?? underscores;
  if (bold) return { text: bold, bold: true };
  // Single asterisks also stand for multiplication and footnotes: those have blanks inside or letters outside.
  const isTight = !italic.startsWith(" ") && !italic.endsWith(" ");
  const isFree =
    !WORD.test(text[match.index - 1] ?? "") && !WORD.test(text[match.index + whole.length] ?? "");
  return isTight && isFree ? { text: italic, italic: true } : null;
}

/** Cuts a text into what is drawn one under the other. An unfinished text is accepted as it stands. */
export function parseMarkdownBlocks(text: string | null | undefined): MarkdownBlock[] {
  const blocks: MarkdownBlock[] = [];
  let paragraph: string[] = [];
  let fenced: string[] | null = null;

  const endParagraph = () => {
    if (paragraph.length > 0) blocks.push({ type: "p", segments: parseInlineMarkdown(paragraph.join("\n")) });
    paragraph = [];
  };

  for (const line of text ? text.split("\n") : []) {
    if (fenced) {
      if (FENCE_END.test(line)) {
        blocks.push({ type: "pre", text: fenced.join("\n") });
        fenced = null;
      } else {
        fenced.push(line);
      }
      continue;
    }
    const block = readLine(line);
    if (!block && line.trim() && !FENCE.test(line) && !TABLE_ROW.test(line)) {
      paragraph.push(line);
      continue;
    }
    endParagraph();
    if (FENCE.test(line)) fenced = [];
    else if (block) blocks.push(block);
  }
  if (fenced) blocks.push({ type: "pre", text: fenced.join("\n") });
  endParagraph();
  return blocks;
}

/** The block that a line makes by itself, if it makes one. */
function readLine(line: string): MarkdownBlock | null {
  const heading = HEADING.exec(line);
  if (heading) return { type: "h", level: heading[1]?.length ?? 1, segments: inline(heading[2]) };
  const bullet = BULLET.exec(line);
  if (bullet) return { type: "ul", segments: inline(bullet[1]) };
  const numbered = NUMBERED.exec(line);
  if (numbered) return { type: "ol", marker: `${numbered[1]}.`, segments: inline(numbered[2]) };
  if (!TABLE_ROW.test(line) || TABLE_RULE.test(line)) return null;
  const cells = line.trim().replace(/^\|/, "").replace(/\|$/, "").split("|");
  return { type: "table", cells: cells.map((cell) => cell.trim()) };
}

const inline = (text = "") => parseInlineMarkdown(text.trim());
