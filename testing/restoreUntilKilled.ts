import { dirname } from "node:path";
import { initDomain } from "../src/main-domain/initDomain.ts";
import {
  backupRestore,
  database,
  groupCredentials,
  installHost,
  preferences,
} from "../src/main-domain/services.ts";
import { fakeEncryption } from "./fakeEncryption.ts";
import { fakeHost } from "./fakeHost.ts";

// Started by killedProcess.test.ts with a backup of each day. Restores the one that the data do not stem from.

const [monday = "", tuesday = ""] = process.argv.slice(2);
const folder = dirname(process.env.KORVAN_DATA_DIR ?? "");
installHost(fakeHost({ folder, encryption: fakeEncryption() }));
await initDomain();

const days = [(await preferences.load()).activeGroupId];
for (const group of ["sales", "support"]) days.push((await groupCredentials.get(group))?.password ?? null);
for (const group of [null, "sales", "support"]) {
  const db = await database.groupDbByName(group);
  for (const { name } of await db.getAllAsync<{ name: string }>("SELECT name FROM tags")) days.push(name);
}
if (days.length !== 6 || new Set(days).size !== 1)
  throw new Error(`The data stem from different days: ${days}`);

process.send?.(days[0]);
await backupRestore.restoreFromBackup(days[0] === "monday" ? tuesday : monday);
process.send?.("restored");
// Only its killer ends it.
setInterval(() => {}, 1000);
