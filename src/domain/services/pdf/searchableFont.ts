import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { EmbeddedFont, PDF } from "@libpdf/core";
import { resourcesBase } from "../../../platform/resourcesBase.ts";

let notoSansBytes: Uint8Array | null = null;

/** A font with Cyrillic letters; null when it is missing: pages are worth having without their text, too. */
export async function embedSearchableFont(document: PDF) {
  try {
    notoSansBytes ??= await readFile(join(resourcesBase(), "fonts", "NotoSans-Regular.ttf"));
    return document.embedFont(notoSansBytes);
  } catch {
    return null;
  }
}

/** The text without the characters that the font lacks; it could not be written at all with them. */
export function writableText(font: EmbeddedFont, text: string) {
  return [...text].filter((char) => font.canEncode(char)).join("");
}
