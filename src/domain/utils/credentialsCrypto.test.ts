/*
 * Decrypts a fixed text, makes a round trip between two instances and checks that unreadable input
 * gives null with a warning.
 */
import { expect, test, vi } from "vitest";
import { CredentialsCrypto } from "./credentialsCrypto.ts";

/**
 * Without an install time the key depends on the secret and a constant, so separate instances
 * derive the same one.
 */
const create = () => new CredentialsCrypto({ secret: "test", getFirstInstallTime: async () => null });

// Made with another implementation of the cipher: nonce, ciphertext and tag, in this order.
const BLOB = "AAECAwQFBgcICQoL7F92m02AjcyloWtWoHHTizH07E4xCe/8lzHN0lzvpWtZ5Bs=";
const TEXT = '{"name":"Анна"}';

test("texts encrypted by other installations can be read, and no two are alike", async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  const crypto = create();
  expect(await crypto.decryptString(BLOB)).toBe(TEXT);
  const [first, second] = [await crypto.encryptString(TEXT), await crypto.encryptString(TEXT)];
  expect(first).not.toBe(second);
  expect(await create().decryptString(first)).toBe(TEXT);
});

// The altered text fails at the tag check in final(). The short one has 6 bytes, fewer than the 28
// of nonce and tag.
test.each([
  { what: "altered", blob: BLOB.replace("92m02A", "92m12A") },
  { what: "short", blob: "AAECAwQF" },
])("$what: no text, and a warning", async ({ blob }) => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  expect(await create().decryptString(blob)).toBeNull();
  expect(warn).toHaveBeenCalledOnce();
});
