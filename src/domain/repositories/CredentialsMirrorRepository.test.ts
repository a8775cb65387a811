/*
 * Tests that the mirror copes with a blob it cannot decrypt and that overlapping writes land in
 * the order of their calls.
 */
import { setTimeout } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { createTestStores } from "../../../testing/createTestStores.ts";

test("rows that the present key cannot read are left out, and told of once", async () => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const { mirror, db } = await createTestStores();
  for (const name of ["a", "b", "c"]) await mirror.upsertCredential(name, { name });
  // Spoils one blob of three, so decryption gives null for "b" alone and the warning counts 1/3.
  await db.runAsync("UPDATE group_credentials_mirror SET encrypted_blob = ? WHERE short_name = 'b'", [
    "AAAA",
  ]);

  expect(await mirror.listCredentials()).toEqual([{ name: "a" }, { name: "c" }]);
  expect(console.warn).toHaveBeenLastCalledWith(
    expect.stringMatching(/ 1\/3 credential\(s\) failed decrypt/),
  );
  expect(await mirror.getCredential("b")).toBeNull();
});

test("the copy of the last change wins, also when the first had to wait for the database", async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  const { mirror, db, openSharedDb } = await createTestStores();
  // Delays only the first opening, by 20 ms. Were the writes not queued, "dark" would be stored
  // first and "light" would then replace it.
  openSharedDb.mockImplementationOnce(() => setTimeout(20, db));
  await Promise.all([mirror.savePreferences({ theme: "light" }), mirror.savePreferences({ theme: "dark" })]);
  expect(await mirror.loadPreferences()).toEqual({ theme: "dark" });
});
