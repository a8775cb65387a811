import { removeLocalValue } from "./localStore.ts";

/** Names what the windows keep of one group. What belongs to a row ends with its number. */
export const groupKey = (kind: string, group: string, what = "") => `${kind}:${group}${what && `:${what}`}`;

/** For a group that is forgotten. */
export const removeGroupValues = (group: string) => removeWhere((key) => key.split(":")[1] === group);

/** For a restore: the numbers of rows may mean others afterwards. */
export const removeRowDrafts = () => removeWhere((key) => /^\w+-draft:.*\d$/.test(key));

function removeWhere(isMeant: (key: string) => boolean) {
  for (const key of Object.keys(localStorage).filter(isMeant)) removeLocalValue(key);
}
