import { readLocal, removeLocal, writeLocal } from "../lib/localStore.ts";

/** What somebody has begun to ask, as it was when he left. */
export const readDraft = (key: string) => readLocal(key) ?? "";

export function writeDraft(key: string, text: string) {
  if (text.trim()) writeLocal(key, text);
  else removeLocal(key);
}
