/**
 * Judges a file name piece by piece: the ending is cut off, the rest is split at blanks,
 * underscores, points and hyphens, and the name is junk only if every piece is. A piece is
 * compared with the word list first, then with the patterns for numbers and for words with a
 * number attached.
 */
const JUNK_TOKENS = new Set(
  (
    "scan skan scanned скан сканировать scanner img image imagedata фото photo камера camera документ " +
    "document doc copy копия копія scanimage ls mgr new file файл pic pics picture xerox ксерокс print " +
    "печать mp ex без названия"
  ).split(" "),
);
const NUMERIC_RE = /^\d+(?:[.,:/-]\d+)*$/;
const CAMERA_RE = /^(?:dsc|dscn|gop|gx|p|s|vid|mvi|kimg)\d{2,}$/;
const JUNK_COMBO_RE = /^(?:img|scan|skan|скан|dsc|dscn|photo|фото|copy|копия|doc|документ)\d+$/i;

/** Whether a file name comes from a camera, scanner or copier and so says nothing about the content. */
export function isJunkFileName(name: string) {
  // An empty name would otherwise split into one empty piece, which counts as junk.
  if (!name) return false;
  return withoutExtension(name)
    .trim()
    .split(/[\s_.-]+/)
    .every(isJunkToken);
}

export function withoutExtension(name: string) {
  // A point at the very start begins the name and cuts nothing off.
  const point = name.lastIndexOf(".");
  return point > 0 ? name.slice(0, point) : name;
}

function isJunkToken(token: string) {
  // «№2» thus becomes the number 2, and a lone «№» an empty word.
  const word = token.toLowerCase().replace(/[№#]/g, "");
  return (
    word === "" ||
    JUNK_TOKENS.has(word) ||
    NUMERIC_RE.test(word) ||
    CAMERA_RE.test(word) ||
    JUNK_COMBO_RE.test(token)
  );
}
