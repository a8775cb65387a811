import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { closeSync, fsyncSync, linkSync, openSync, readFileSync, rmSync, writeSync } from "node:fs";
import { join } from "node:path";
import type { StringEncryption } from "./DesktopShell.ts";
import { makePrivateFolder } from "./folders.ts";
import { protectBytes, unprotectBytes } from "./windowsSystem.ts";

/**
 * The first byte of an encrypted text tells its key. Other accounts of the computer may have learnt the first one, so
 * it only reads what was written with it: texts that are not renewed yet, and old backups.
 */
const KEY_FILES = new Map([
  [1, "text-encryption.key"],
  [2, "text-encryption-2.key"],
]);
const PRESENT_KEY = 2;
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/**
 * Encrypts under a random key in a file of its own, which only this user can read and which no backup contains. On
 * Windows the key itself is protected by the system.
 */
export function createStringEncryption(folder: string): StringEncryption {
  const keys = new Map<number, Buffer>();

  function findKey(id: number) {
    const known = keys.get(id);
    if (known) return known;
    const name = KEY_FILES.get(id);
    if (!name) throw new Error("Unknown form of an encrypted text");
    const file = join(folder, name);
    const key = readKey(file) ?? (id === PRESENT_KEY ? createKey(folder, file) : null);
    if (!key) throw new Error(`The key of an encrypted text is missing: ${file}`);
    keys.set(id, key);
    return key;
  }

  return {
    isAvailable() {
      try {
        findKey(PRESENT_KEY);
        return true;
      } catch (error) {
        console.error("[desktop] no key for the encryption of texts:", error);
        return false;
      }
    },
    isOutdated: (bytes) => (bytes[0] ?? 0) < PRESENT_KEY,
    encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv("aes-256-gcm", findKey(PRESENT_KEY), nonce);
      const body = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
      return Buffer.concat([Buffer.of(PRESENT_KEY), nonce, cipher.getAuthTag(), body]);
    },
    decrypt(bytes) {
      const key = findKey(bytes[0] ?? 0);
      const nonce = bytes.subarray(1, 1 + NONCE_BYTES);
      const tag = bytes.subarray(1 + NONCE_BYTES, 1 + NONCE_BYTES + TAG_BYTES);
      const decipher = createDecipheriv("aes-256-gcm", key, nonce, { authTagLength: TAG_BYTES });
      decipher.setAuthTag(tag);
      const body = bytes.subarray(1 + NONCE_BYTES + TAG_BYTES);
      return Buffer.concat([decipher.update(body), decipher.final()]).toString("utf8");
    },
  };
}

/** Null when there is no key yet. A damaged file is an error: a new key would make every stored text unreadable. */
function readKey(file: string) {
  let stored: Buffer;
  try {
    stored = readFileSync(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
    throw error;
  }
  const key = process.platform === "win32" ? unprotectBytes(stored) : stored;
  if (key.length !== KEY_BYTES) throw new Error(`${file} holds no key`);
  return key;
}

function createKey(folder: string, file: string) {
  const key = randomBytes(KEY_BYTES);
  const draft = `${file}.${process.pid}`;
  makePrivateFolder(folder);
  rmSync(draft, { force: true });
  const handle = openSync(draft, "wx", 0o600);
  try {
    writeSync(handle, process.platform === "win32" ? protectBytes(key) : key);
    fsyncSync(handle);
  } finally {
    closeSync(handle);
  }
  try {
    // Unlike a rename, a link never replaces the key that another start has made at the same moment.
    linkSync(draft, file);
    flushFolder(folder);
    return key;
  } catch (error) {
    const other = readKey(file);
    if (!other) throw error;
    return other;
  } finally {
    rmSync(draft, { force: true });
  }
}

/** Else a power cut could take the key and leave what was written with it. */
function flushFolder(folder: string) {
  // Windows opens no folders, and writes their entries at once.
  if (process.platform === "win32") return;
  const handle = openSync(folder, "r");
  try {
    fsyncSync(handle);
  } finally {
    closeSync(handle);
  }
}
