/*
 * Checks what `SecureStore` keeps in memory against what reaches its file. A second store on the
 * same folder plays the restart: it shares nothing with the first but the file, so what it reads
 * must have been written. Fake encryption stands in for the real one and can be unavailable or
 * belong to another user.
 */
import { mkdirSync, readdirSync, readFileSync, rmdirSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { fakeEncryption } from "../../testing/fakeEncryption.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { SecureStore } from "./SecureStore.ts";

const start = (dataFolder: string | undefined, encryption = fakeEncryption()) =>
  new SecureStore({ dataFolder, encryption: () => encryption });

const withoutEncryption = fakeEncryption({ isAvailable: false });

test("texts survive a restart, and nobody else can read them in the file", async () => {
  const folder = temporaryFolder();
  const file = join(folder, "secure-store.json");
  writeFileSync(file, '{"old":"written in the clear","count":7}');
  const store = start(folder);
  expect(await store.getItemAsync("old")).toBe("written in the clear");
  // Changes run one after another in the order of the calls, so "second" wins although neither
  // call waits for the other.
  await Promise.all([store.setItemAsync("a", "first"), store.setItemAsync("a", "second")]);
  await store.deleteItemAsync("absent");

  // Any change rewrites the whole file and encrypts the strings still in the clear, so "old" is
  // covered too. The number 7 is no string and stays as it is.
  expect(readFileSync(file, "utf8")).not.toMatch(/clear|second/);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  const restarted = start(folder);
  expect(await restarted.getItemAsync("a")).toBe("second");
  expect(await restarted.getItemAsync("old")).toBe("written in the clear");
  expect(await restarted.getItemAsync("count")).toBe(7);
  expect(await restarted.getItemAsync("absent")).toBeNull();
  await expect(start(folder, fakeEncryption({ user: "boris" })).getItemAsync("a")).rejects.toThrow();
});

test("a start without encryption leaves the encrypted records for the next one", async () => {
  const folder = temporaryFolder();
  await start(folder).setItemAsync("sign-in", "secret");

  const store = start(folder, withoutEncryption);
  expect(await store.getItemAsync("sign-in")).toBeNull();
  // Without encryption the text is held apart from the records: this store reads "newer", while
  // the rewrite puts the old encrypted record back into the file.
  await store.setItemAsync("sign-in", "newer");
  await store.setItemAsync("theme", "dark");
  expect(await store.getItemAsync("sign-in")).toBe("newer");

  const restarted = start(folder);
  expect(await restarted.getItemAsync("sign-in")).toBe("secret");
  expect(await restarted.getItemAsync("theme")).toBeNull();
});

// Cut-off JSON, an empty file, and valid JSON that is a list instead of an object of records.
test.each(['{"sign-in":{"enc":"AAAA"', "", "[]"])("a damaged file (%j) is set aside", async (damaged) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const folder = temporaryFolder();
  writeFileSync(join(folder, "secure-store.json"), damaged);
  const store = start(folder);
  expect(await store.getItemAsync("sign-in")).toBeNull();
  // Loading only notes the damage; the file is renamed by the first rewrite.
  await store.setItemAsync("a", "new");

  // The new file sorts before the copy, whose name only adds an ending to it, so the first entry
  // is skipped.
  const [, copy = ""] = readdirSync(folder).sort();
  expect(copy).toMatch(/^secure-store\.json\.bad-\d{13}$/);
  expect(readFileSync(join(folder, copy), "utf8")).toBe(damaged);
  expect(await start(folder).getItemAsync("a")).toBe("new");
});

test("a change that cannot be written fails, keeps the old file, and is written with the next one", async () => {
  const folder = temporaryFolder();
  const store = start(folder);
  await store.setItemAsync("a", "old");
  const obstacle = join(folder, "secure-store.json.tmp");
  // A directory in the place of the temporary file makes the write fail before the old file is
  // replaced.
  mkdirSync(obstacle);

  await expect(store.setItemAsync("a", "new")).rejects.toThrow();
  expect(await start(folder).getItemAsync("a")).toBe("old");

  rmdirSync(obstacle);
  // The failed change left "new" in memory, and each rewrite writes all records, so saving "b"
  // brings "a" along.
  await store.setItemAsync("b", "other");
  expect(await start(folder).getItemAsync("a")).toBe("new");
});
