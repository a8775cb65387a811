const MAX_LENGTH = 200;

/**
 * Names come from servers. One without end would keep every screen that shows it busy for ever; one that is no text
 * would break it, and counts as missing.
 */
export function cutName(name: string): string;
export function cutName(name: unknown): string | null;
export function cutName(name: unknown) {
  if (typeof name !== "string") return null;
  return name.length > MAX_LENGTH ? name.slice(0, MAX_LENGTH).toWellFormed() : name;
}
