import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import {
  closeSync,
  fsyncSync,
  linkSync,
  mkdirSync,
  openSync,
  readFileSync,
  rmSync,
  writeSync,
} from "node:fs";
import { dirname } from "node:path";
import type { StringEncryption } from "./DesktopShell.ts";
import { protectBytes, unprotectBytes } from "./windowsSystem.ts";

const VERSION = 1;
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/**
 * Encrypts under a random key in a file of its own, which only this user can read and which no backup contains. On
 * Windows the key itself is protected by the system.
 */
export function createStringEncryption(keyFile: string): StringEncryption & { key(): Buffer } {
  let known: Buffer | undefined;
  const key = () => {
    known ??= readKey(keyFile) ?? createKey(keyFile);
    return known;
  };

  return {
    key,
    isAvailable() {
      try {
        return key().length === KEY_BYTES;
      } catch (error) {
        console.error("[desktop] no key for the encryption of texts:", error);
        return false;
      }
    },
    encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv("aes-256-gcm", key(), nonce);
      const body = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
      return Buffer.concat([Buffer.of(VERSION), nonce, cipher.getAuthTag(), body]);
    },
    decrypt(bytes) {
      if (bytes[0] !== VERSION) throw new Error("Unknown form of an encrypted text");
      const nonce = bytes.subarray(1, 1 + NONCE_BYTES);
      const tag = bytes.subarray(1 + NONCE_BYTES, 1 + NONCE_BYTES + TAG_BYTES);
      const decipher = createDecipheriv("aes-256-gcm", key(), nonce, { authTagLength: TAG_BYTES });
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

function createKey(file: string) {
  const key = randomBytes(KEY_BYTES);
  const draft = `${file}.${process.pid}`;
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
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
    return key;
  } catch (error) {
    const other = readKey(file);
    if (!other) throw error;
    return other;
  } finally {
    rmSync(draft, { force: true });
  }
}
