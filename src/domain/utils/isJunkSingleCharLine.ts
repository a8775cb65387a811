const ONE_CHAR_KEEP = "вискоуая";

/** Whether a recognised line is a single stray character: no digit and none of the one-letter words. */
export function isJunkSingleCharLine(text: string) {
  const character = text.trim();
  if (character.length !== 1) return false;
  return !/[0-9]/.test(character) && !ONE_CHAR_KEEP.includes(character.toLowerCase());
}
