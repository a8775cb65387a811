/**
 * A field of a row in one spelling, to tell whether two say the same: servers write blanks, ends of lines, times and
 * nothing at all in ways of their own.
 */
export function plainValue(value: unknown) {
  const text = String(typeof value === "boolean" ? Number(value) : (value ?? ""));
  const isTime = /^\d{4}-\d{2}-\d{2}T/.test(text);
  return (isTime && Date.parse(text)) || text.replaceAll("\r\n", "\n").trim();
}
