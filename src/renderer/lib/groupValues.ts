import { isSameUser } from "../../domain/utils/isSameUser.ts";
import { shareDatabase } from "../../domain/utils/shareDatabase.ts";
import { localKeys, readLocalValue, removeLocalValue, writeLocalValue } from "./localStore.ts";

/** Names what the windows keep of one group. What belongs to a row ends with its number. */
export const groupKey = (kind: string, group: string, what = "") => `${kind}:${group}${what && `:${what}`}`;

/** Those of a kind whose names end alike. */
export const findGroupKeys = (kind: string, group: string, ending: string) =>
  localKeys().filter((key) => key.startsWith(`${kind}:${group}:`) && key.endsWith(`:${ending}`));

/** The groups in which something was written in a form and not saved. */
export const findFormDraftGroups = () =>
  localKeys().flatMap((key) => /^form-draft:([^:]+):/.exec(key)?.[1] ?? []);

type Connection = {
  short_name: string;
  added_at: string;
  email: string;
  user_id_on_server: number | null;
};

/**
 * Removes what is left of another user, before any screen can show it: the application may have ended as he was replaced,
 * or a backup has brought back an earlier connection.
 */
export function removeValuesOfOthers(connections: Connection[]) {
  for (const { short_name, added_at, email, user_id_on_server } of connections) {
    const key = groupKey("user", short_name);
    const user = { added_at, email, user_id_on_server };
    const stored = readLocalValue(key);
    const known: typeof user = stored ? JSON.parse(stored) : user;
    // As long as a connection lasts its data stay, whatever the server calls the user.
    if (known.added_at !== added_at && !isSameUser(known, user)) removeGroupValues(short_name);
    if (stored !== JSON.stringify(user)) writeLocalValue(key, JSON.stringify(user));
  }
}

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
