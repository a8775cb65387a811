/** Words that were pasted, as somebody would type them: between two stands one plain blank, and each letter is in one piece. */
export const asTyped = (text: string) =>
  text
    .normalize("NFC")
    .replace(/[^\S ]\s*| \s+/g, " ")
    .trim();
