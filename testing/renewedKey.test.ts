import { cpSync, readFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { createStringEncryption } from "../shell/desktop/stringEncryption.ts";
import { encryptLikeFirstVersion } from "./encryptLikeFirstVersion.ts";
import { startDomain } from "./startDomain.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

/** The keys of the encrypted records in a file, by the mark that each record begins with. */
function keysIn(file: string) {
  const records: { enc: string }[] = Object.values(JSON.parse(readFileSync(file, "utf8")));
  return [...new Set(records.map(({ enc }) => Buffer.from(enc, "base64")[0]))];
}

test("what has the old key gets the new one, and an old backup still brings its passwords back", async () => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const profile = temporaryFolder();
  const keyFolder = join(profile, "keys");
  const before = await startDomain(profile, encryptLikeFirstVersion(keyFolder));
  await before.groupCredentials.upsert("sales", { email: "anna@example.org", password: "secret" });
  const stranger = "https://stranger.example";
  await before.groupCredentials.upsert("stranger", { base_url: stranger });
  await before.preferences.setUpdateHostOverride(stranger);
  const { uri } = await before.backupsCreate();
  const stick = join(profile, "stick");
  cpSync(dirname(uri), stick, { recursive: true });
  const companions = [uri, join(stick, basename(uri))].map((file) => file.replace(/\.db$/, ".creds.json"));
  const storeFile = join(profile, "data/secure-store.json");
  expect([storeFile, ...companions].map(keysIn)).toEqual([[1], [1], [1]]);

  const domain = await startDomain(profile, createStringEncryption(keyFolder));
  await domain.backupsList();
  await domain.backups.renewCredentials();
  expect(await domain.groupCredentials.get("sales")).toMatchObject({ password: "secret" });
  expect([storeFile, ...companions].map(keysIn)).toEqual([[2], [2], [1]]);

  await domain.preferences.setUpdateHostOverride("https://own.example");
  for (const backup of [join(stick, basename(uri)), uri]) {
    await domain.groupCredentials.upsert("sales", { password: "newer" });
    await domain.backupsRestore({ uri: backup });
    expect(await domain.groupCredentials.get("sales")).toMatchObject({ password: "secret" });
    // Whoever knows the old key could have named his own servers.
    expect(await domain.groupCredentials.has("stranger")).toBe(false);
    expect(await domain.preferences.getUpdateHostOverride()).toBe("https://own.example");
  }
});
