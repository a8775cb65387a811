import { shareDatabase } from "../../domain/utils/shareDatabase.ts";
import { localKeys, readLocalValue, removeLocalValue, writeLocalValue } from "./localStore.ts";

/** Names what the windows keep of one group. What belongs to a row ends with its number. */
export const groupKey = (kind: string, group: string, what = "") => `${kind}:${group}${what && `:${what}`}`;

/** Those of a kind whose names end alike. */
export const findGroupKeys = (kind: string, group: string, ending: string) =>
  localKeys().filter((key) => key.startsWith(`${kind}:${group}:`) && key.endsWith(`:${ending}`));

/** The groups in which something was written in a form and not saved, or a question was begun or changed and not sent. */
export const findDraftGroups = () =>
  // How the first question is to be answered is a habit, and no text.
  localKeys().flatMap((key) => /^(?:form|chat|edit)-draft:([^:]+):(?!hero-strategy$)/.exec(key)?.[1] ?? []);

/** For a group that is forgotten or gets another user. */
export const removeGroupValues = (group: string) => removeWhere((key) => key.split(":")[1] === group);

/** For a restore of these groups: the numbers of their rows may mean others afterwards. */
export function removeRowDrafts(restored: string[]) {
  const isRestored = (key: string) => {
    const [, group = ""] = key.split(":");
    return restored.some((other) => shareDatabase(other, group));
  };
  removeWhere((key) => /^\w+-draft:.*\d$/.test(key) && isRestored(key));
  for (const key of localKeys().filter((key) => /^form-draft:.*:new$/.test(key) && isRestored(key))) {
    const { choices, ...texts } = JSON.parse(readLocalValue(key) || "{}");
    if (choices) writeLocalValue(key, JSON.stringify({ ...texts, choices: { ...choices, tagIds: null } }));
  }
}

function removeWhere(isMeant: (key: string) => boolean) {
  for (const key of localKeys().filter(isMeant)) removeLocalValue(key);
}
