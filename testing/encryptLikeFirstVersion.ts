import { renameSync } from "node:fs";
import { join } from "node:path";
import { createStringEncryption } from "../shell/desktop/stringEncryption.ts";
import type { StringEncryption } from "../src/platform/Host.ts";

/** Leaves in `folder` the key that others may know, and encrypts with it as the application once did. */
export function encryptLikeFirstVersion(folder: string): StringEncryption {
  const { isAvailable, encrypt, decrypt } = createStringEncryption(folder);
  if (!isAvailable()) throw new Error("There is no key to begin with");
  renameSync(join(folder, "text-encryption-2.key"), join(folder, "text-encryption.key"));
  const withMark = (mark: number, bytes: Uint8Array) => Buffer.concat([Buffer.of(mark), bytes.subarray(1)]);
  return {
    isAvailable,
    encrypt: (text) => withMark(1, encrypt(text)),
    decrypt: (bytes) => decrypt(withMark(2, bytes)),
    isOutdated: () => false,
  };
}
