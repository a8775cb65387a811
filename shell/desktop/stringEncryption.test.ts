/*
 * Two objects made for one folder stand for two runs that share nothing but the key file in it.
 * The tests cover what must survive between runs and what happens when that file is unusable.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { createStringEncryption } from "./stringEncryption.ts";

test("texts come back in a later run, and only unchanged", () => {
  const parent = temporaryFolder();
  const folder = join(parent, "new/folder");
  const bytes = createStringEncryption(folder).encrypt("Пароль «№ 1»");
  const later = createStringEncryption(folder);

  expect(later.decrypt(bytes)).toBe("Пароль «№ 1»");
  // The same text encrypts differently each time, so results can't be compared to find equal
  // texts.
  expect(later.encrypt("Пароль «№ 1»")).not.toEqual(bytes);
  // Flips the lowest bit of the last byte only; decrypting must throw rather than return an
  // altered text.
  expect(() => later.decrypt(bytes.map((byte, at) => (at === bytes.length - 1 ? byte ^ 1 : byte)))).toThrow();
  expect(readdirSync(folder)).toEqual(["text-encryption-2.key"]);
  expect(statSync(join(folder, "text-encryption-2.key")).mode & 0o777).toBe(0o600);
});

test("a damaged key is reported and never replaced", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const folder = temporaryFolder();
  const keyFile = join(folder, "text-encryption-2.key");
  writeFileSync(keyFile, "half a key");
  const encryption = createStringEncryption(folder);
  expect(encryption.isAvailable()).toBe(false);
  expect(() => encryption.encrypt("text")).toThrow("holds no key");
  // Writing a new key here would make everything encrypted with the former one unreadable for
  // good.
  expect(readFileSync(keyFile, "utf8")).toBe("half a key");
});
