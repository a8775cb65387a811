import { createCipheriv, createDecipheriv, createHash, randomBytes } from "node:crypto";
import { errorMessage } from "../utils/errorMessage.ts";

type Options = {
  secret: string;
  /** A random value that no other installation has. */
  getInstallId: () => Promise<string>;
};

const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Earlier versions had this in place of the random value, so that every copy of the program knows their key. */
const SHARED_INSTALL_ID = "no-install-time";

/** Encrypts records for the shared database, which every backup carries along, with a key of this installation. */
export class CredentialsCrypto {
  readonly #secret: string;
  readonly #getInstallId: Options["getInstallId"];
  #key: Buffer | null = null;

  constructor({ secret, getInstallId }: Options) {
    this.#secret = secret;
    this.#getInstallId = getInstallId;
  }

  /** Null when there is nothing to encrypt. */
  async encryptString(plaintext: string | null | undefined) {
    if (!plaintext) return null;
    const key = await this.#getKey();
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv("aes-256-gcm", key, nonce);
    const ciphertext = Buffer.concat([cipher.update(plaintext, "utf8"), cipher.final()]);
    return Buffer.concat([nonce, ciphertext, cipher.getAuthTag()]).toString("base64");
  }

  /** Null when there is nothing to decrypt, or when the text was altered or made with another key. */
  async decryptString(blob: string | null | undefined) {
    if (!blob) return null;
    try {
      return decrypt(await this.#getKey(), blob);
    } catch (error) {
      console.warn("[credentialsCrypto] decrypt failed:", errorMessage(error));
      return null;
    }
  }

  /** The same text under the key of this installation; null when it has not the one that all copies know. */
  async renewString(blob: string) {
    let plaintext: string;
    try {
      plaintext = decrypt(this.#deriveKey(SHARED_INSTALL_ID), blob);
    } catch {
      return null;
    }
    return await this.encryptString(plaintext);
  }

  async #getKey() {
    if (!this.#key) {
      const installId = await this.#getInstallId();
      console.log("[credentialsCrypto] deriving key");
      this.#key = this.#deriveKey(installId);
    }
    return this.#key;
  }

  #deriveKey(installId: string) {
    return createHash("sha256").update(`${this.#secret}:${installId}`).digest();
  }
}

function decrypt(key: Buffer, blob: string) {
  const bytes = Buffer.from(blob, "base64");
  if (bytes.length < NONCE_BYTES + TAG_BYTES) throw new Error("The text is too short");
  const decipher = createDecipheriv("aes-256-gcm", key, bytes.subarray(0, NONCE_BYTES));
  decipher.setAuthTag(bytes.subarray(-TAG_BYTES));
  const plaintext = decipher.update(bytes.subarray(NONCE_BYTES, -TAG_BYTES));
  return Buffer.concat([plaintext, decipher.final()]).toString("utf8");
}
