import { groupKey } from "../lib/groupValues.ts";
import { readLocalValue, removeLocalValue, writeLocalValue } from "../lib/localStore.ts";

/** What somebody has begun to ask, as it was when he left. */
export const readDraft = (key: string) => readLocalValue(key) ?? "";

export function writeDraft(key: string, text: string) {
  if (text.trim()) writeLocalValue(key, text);
  else removeLocalValue(key);
}

export const dialogDraftKey = (group: string, dialogId: number) =>
  groupKey("chat-draft", group, `d${dialogId}`);
