/*
 * Masks text with a fixed XOR and puts the user's name in front, which `decrypt` checks before it
 * gives the text back.
 */
import type { StringEncryption } from "../src/platform/Host.ts";

/** Encrypts for one user: the records of another cannot be decrypted. */
export function fakeEncryption({ user = "anna", isAvailable = true } = {}): StringEncryption {
  // Applying it twice restores the bytes, so both directions share it.
  const mask = (bytes: Uint8Array) => bytes.map((byte) => byte ^ 0x5a);
  return {
    isAvailable: () => isAvailable,
    encrypt: (text) => mask(Buffer.from(`${user}:${text}`)),
    decrypt(bytes) {
      const text = Buffer.from(mask(bytes)).toString();
      if (!text.startsWith(`${user}:`)) throw new Error("The text belongs to another user");
      return text.slice(user.length + 1);
    },
    isOutdated: () => false,
  };
}
