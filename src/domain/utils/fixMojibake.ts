import { CP1251_HIGH } from "./cp1251.ts";

// Frequent pairs of Russian capitals as they look when their windows-1251 bytes are read as Latin-1.
const MOJIBAKE_PAIRS_RE =
  /ÌÈ|ÍÀ|ÎÅ|ÑÒ|ÒÂ|ÐÅ|ÏÎ|ÅÑ|ÍÎ|ËÜ|ÛÅ|ÃÎ|ÖÈ|ÂÎ|ÏÐ|ÅÐ|ÎÃ|ÅÍ|ÎÑ|ÒÜ|ÀÍ|ÑÍ|ÑÅ|ÓÁ|ÏÅ|×Ì|ÑÎ|ÒÎ|ÂÑ|ÍÅ|ÎÂ|ÎÒ|ÅÒ|ÑÚ|ÛÉ|ÎÉ|ÉÛ|ÌÀ|ÀÐ/g;
const LATIN_HI_RE = /[À-ÿ]/g;
const CYRILLIC_RE = /[А-Яа-яЁё]/g;

/** Repairs Russian text that was stored in windows-1251 and read as Latin-1; any other text comes back as it is. */
export function fixMojibake(text: string) {
  const high = countMatches(text, LATIN_HI_RE);
  if (high === 0 || countMatches(text, CYRILLIC_RE) > 0) return text;

  // French and German have such letters too, but neither so many of them nor in these pairs.
  const density = high / Math.max(1, countMatches(text, /\p{L}/gu));
  const pairs = countMatches(text.toUpperCase(), MOJIBAKE_PAIRS_RE);
  const isBroken = density >= 0.3 && (pairs >= 2 || (pairs === 1 && density >= 0.5));
  if (!isBroken) return text;

  const repaired = text.replace(/[\u0080-\u00ff]/g, (char) => CP1251_HIGH.charAt(char.charCodeAt(0) - 128));
  const mapped = countMatches(text, /[\u0080-\u00ff]/g);
  return countMatches(repaired, CYRILLIC_RE) * 2 >= mapped ? repaired : text;
}

function countMatches(text: string, pattern: RegExp) {
  return text.match(pattern)?.length ?? 0;
}
