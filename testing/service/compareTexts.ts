/*
 * Compares two texts line by line, then word by word, and returns the changes as hunks with
 * totals. Lines are numbered first, each run of added lines is matched with the removed lines
 * right before it, and then the list is cut. The word marks are written into the line objects, and
 * the hunks hold those same objects.
 */
import { diff } from "node:util";
import type { DiffLine, WordSpan } from "../../src/domain/services/client/versions.ts";

/** Unchanged lines that stay around a change. */
const CONTEXT = 3;

/** The changed places of a text, as the service shows them. */
export function compareTexts(from: string, to: string) {
  const lines = numberLines(diff(from.split("\n"), to.split("\n")));
  for (const [index, line] of lines.entries()) {
    if (line.op === "add" && lines[index - 1]?.op !== "add") markWords(lines, index);
  }
  const count = (op: DiffLine["op"]) => lines.filter((line) => line.op === op).length;
  return { hunks: cutIntoHunks(lines), added: count("add"), removed: count("del") };
}

function numberLines(entries: ReturnType<typeof diff>): DiffLine[] {
  let [old, now] = [0, 0];
  return entries.map(([change, value]) => {
    const text = String(value);
    // In `diff`, 1 marks a value of the first list alone and -1 one of the second, so a removed
    // line moves the old count and an added line the new one.
    if (change === 1) return { op: "del", text, old_lineno: ++old, new_lineno: null };
    if (change === -1) return { op: "add", text, old_lineno: null, new_lineno: ++now };
    return { op: "ctx", text, old_lineno: ++old, new_lineno: ++now };
  });
}

/** Of lines that took the place of others only some words are new. */
function markWords(lines: DiffLine[], firstAdded: number) {
  let start = firstAdded;
  while (lines[start - 1]?.op === "del") start--;
  for (let index = 0; index < firstAdded - start; index++) {
    const [old, now] = [lines[start + index], lines[firstAdded + index]];
    if (!old || now?.op !== "add") return;
    const words = diff(wordsOf(old.text), wordsOf(now.text));
    old.old_spans = spansOf(words, 1);
    now.new_spans = spansOf(words, -1);
  }
}

const wordsOf = (text: string) => text.match(/[\p{L}\p{N}]+|./gu) ?? [];

function spansOf(words: ReturnType<typeof diff>, change: 1 | -1) {
  const spans: WordSpan[] = [];
  let position = 0;
  for (const [what, word] of words) {
    // Words of the other side take no room in this text, so they must not move the position.
    if (what === -change) continue;
    const length = [...String(word)].length;
    const last = spans.at(-1);
    if (what === change && last && last.start + last.length === position) last.length += length;
    else if (what === change) spans.push({ start: position, length });
    position += length;
  }
  return spans;
}

function cutIntoHunks(lines: DiffLine[]) {
  const hunks: DiffLine[][] = [];
  // Not -1, or a change at index 0 would seem to continue a hunk that does not exist and its line
  // would be lost.
  let lastKept = -2;
  for (const [index, line] of lines.entries()) {
    const around = lines.slice(Math.max(0, index - CONTEXT), index + CONTEXT + 1);
    if (around.every(({ op }) => op === "ctx")) continue;
    if (lastKept !== index - 1) hunks.push([]);
    hunks.at(-1)?.push(line);
    lastKept = index;
  }
  return hunks.map((lines) => ({
    header: `@@ -${rangeOf(lines, "old_lineno")} +${rangeOf(lines, "new_lineno")} @@`,
    lines,
  }));
}

function rangeOf(lines: DiffLine[], side: "old_lineno" | "new_lineno") {
  const numbers = lines.flatMap((line) => line[side] ?? []);
  return `${numbers[0] ?? 0},${numbers.length}`;
}
