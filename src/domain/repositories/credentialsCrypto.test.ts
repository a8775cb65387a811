/*
 * Checks the encryption by round trips through separate instances, which share nothing but the
 * secret and the installation's id. A fixed blob stands for records under the shared key, and
 * damaged blobs must give null instead of an error.
 */
import { expect, test, vi } from "vitest";
import { CredentialsCrypto } from "./credentialsCrypto.ts";

/**
 * Each call starts without a cached key, so reading back proves that the key follows from secret
 * and id alone.
 */
const create = (installId = "one") =>
  new CredentialsCrypto({ secret: "test", getInstallId: async () => installId });

// Made with another implementation of the cipher: nonce, ciphertext and tag, in this order. The key is the one that
// every copy of an earlier version had.
const BLOB = "AAECAwQFBgcICQoL7F92m02AjcyloWtWoHHTizH07E4xCe/8lzHN0lzvpWtZ5Bs=";
const TEXT = '{"name":"Анна"}';

test("only the installation that encrypted a text can read it, and no two are alike", async () => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const crypto = create();
  const [first, second] = [await crypto.encryptString(TEXT), await crypto.encryptString(TEXT)];
  expect(first).not.toBe(second);
  expect(await create().decryptString(first)).toBe(TEXT);
  expect(await create("another").decryptString(first)).toBeNull();
});

test("a text with the key that everybody has is renewed, no other one", async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  const renewed = await create().renewString(BLOB);
  expect(await create().decryptString(renewed)).toBe(TEXT);
  // The line above has shown that `renewed` isn't null; an empty text would give null here, too.
  expect(await create().renewString(renewed ?? "")).toBeNull();
});

test.each([
  {
    what: "altered",
    // Changes the letter before the last 30: of 47 bytes in 64 letters that hits the ciphertext,
    // not nonce or tag.
    alter: (blob: string) => blob.replace(/.(?=.{30}$)/, (letter) => (letter === "A" ? "B" : "A")),
  },
  { what: "short", alter: () => "AAECAwQF" },
])("$what: no text, and a warning", async ({ alter }) => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const blob = await create().encryptString(TEXT);
  expect(await create().decryptString(alter(blob ?? ""))).toBeNull();
  expect(warn).toHaveBeenCalledOnce();
});
