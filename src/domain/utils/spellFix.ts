/**
 * Answers those of the given words that exist, or null when it could not find out.
 * Words come in small letters and with "е" in place of "ё".
 */
export type WordBatchCheck = (words: string[]) => Promise<Set<string> | null>;

type Candidates = { splits: string[]; substitutions: string[]; pairSubstitutions: string[] };

const TOKEN = /[А-яЁё]+(?:-[А-яЁё]+)*/g;
/** In all forms: Волков, Волковой, Ильины, Лещинскому. */
const SURNAME_ENDING =
  /(?:(?:[ое]в|[иы]н)(?:[аеуы]|о[йю]|ы[мх]|ыми)?|[сц]к(?:ая|ую|о[ймю]|ого|ому|и[ехй]|ими?))$/;
const ALPHA = "абвгдежзийклмнопрстуфхцчшщъыьэюя";
/** Letters that the recogniser takes for each other. */
const CONF_PAIRS = new Set(["ою", "ий", "ин", "об", "ес", "тг", "ао", "шщ", "вб"]);
const MIN_LEN = 5;
const MIN_SPLIT = 5;
const MAX_CANDIDATES = 8000;

/** The lines with unknown words corrected; always as many lines as were given. */
export async function spellFixLines(lines: string[], isWordBatch: WordBatchCheck | null) {
  const text = await spellFixText(lines.join("\n"), isWordBatch);
  return lines.length > 0 ? text.split("\n") : lines;
}

/** Never fails: without a check, or when it breaks down, the text comes back as it was. */
export async function spellFixText(text: string, isWordBatch: WordBatchCheck | null) {
  if (!isWordBatch) return text;
  try {
    return await correctWithLookup(text, isWordBatch);
  } catch {
    return text;
  }
}

/** Replaces each word that does not exist by the one existing word that it may have been misread from. */
export async function correctWithLookup(text: string, isWordBatch: WordBatchCheck) {
  const parts = text.match(TOKEN)?.flatMap((token) => token.split("-")) ?? [];
  const words = new Set(parts.filter((part) => !isLikeSurname(part)).map(normalForm));
  if (words.size === 0) return text;
  const known = await isWordBatch([...words]);
  if (!known) return text;

  const candidates = new Map<string, Candidates>();
  let budget = MAX_CANDIDATES;
  for (const word of words) {
    if (budget <= 0) break;
    if (known.has(word) || word.length < MIN_LEN) continue;
    const found = candidatesFor(word);
    candidates.set(word, found);
    budget -= found.splits.length + found.substitutions.length;
  }
  if (candidates.size === 0) return text;

  const possible = [...candidates.values()].flatMap(({ splits, substitutions }) => [
    ...splits.flatMap((split) => split.split(" ")),
    ...substitutions,
  ]);
  const existing = await isWordBatch(possible);
  if (!existing) return text;

  const fixes = new Map<string, string>();
  for (const [word, found] of candidates) {
    const fix = chooseFix(found, existing);
    if (fix) fixes.set(word, fix);
  }
  return text.replace(TOKEN, (token) =>
    token
      .split("-")
      .map((part) => {
        const fix = fixes.get(normalForm(part));
        if (!fix || isLikeSurname(part)) return part;
        return /^[А-ЯЁ]/.test(part) ? fix.charAt(0).toUpperCase() + fix.slice(1) : fix;
      })
      .join("-"),
  );
}

/** Most surnames are in no list of words, and many lie one letter away from a word that is. */
const isLikeSurname = (word: string) => /^[А-ЯЁ]/.test(word) && SURNAME_ENDING.test(normalForm(word));

const normalForm = (word: string) => word.toLowerCase().replaceAll("ё", "е");

/** What a misread word may have been: two words run together, or a word with one other letter. */
export function candidatesFor(word: string): Candidates {
  const splits: string[] = [];
  for (let at = MIN_SPLIT; at <= word.length - MIN_SPLIT; at++) {
    splits.push(`${word.slice(0, at)} ${word.slice(at)}`);
  }
  const substitutions: string[] = [];
  const pairSubstitutions: string[] = [];
  for (const [at, letter] of [...word].entries()) {
    for (const other of ALPHA) {
      if (other === letter) continue;
      const substitution = word.slice(0, at) + other + word.slice(at + 1);
      substitutions.push(substitution);
      const isOftenConfused = CONF_PAIRS.has(letter + other) || CONF_PAIRS.has(other + letter);
      if (isOftenConfused) pairSubstitutions.push(substitution);
    }
  }
  return { splits, substitutions, pairSubstitutions };
}

function chooseFix({ splits, substitutions, pairSubstitutions }: Candidates, existing: Set<string>) {
  const exists = (candidate: string) => candidate.split(" ").every((word) => existing.has(word));
  for (const candidates of [splits, pairSubstitutions, substitutions]) {
    const fixes = candidates.filter(exists);
    if (fixes.length === 1) return fixes[0];
  }
  return null;
}
