export const MAX_TITLE = 200;

/** A title of the text that is marked; without any, of the first line that says something. Empty when none does. */
export function titleFromText(pages: string[][], marked: string) {
  const firstLine = pages.flat().find((line) => /[a-zа-яё]/i.test(line));
  return oneLine(marked).slice(0, MAX_TITLE) || firstLine?.trim() || "";
}

export const oneLine = (text: string) => text.replace(/\s+/g, " ").trim();
