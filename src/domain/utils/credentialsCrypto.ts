import { createCipheriv, createDecipheriv, createHash, randomBytes } from "node:crypto";
import { errorMessage } from "./errorMessage.ts";

type Options = {
  secret: string;
  getFirstInstallTime: () => Promise<number | null>;
};

const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Stands in where the system keeps no record of the installation. */
const NO_INSTALL_TIME = "no-install-time";

/**
 * Encrypts records for the shared database with a key of the application's own, so that a backup can be read on
 * another computer.
 */
export class CredentialsCrypto {
  readonly #secret: string;
  readonly #getFirstInstallTime: () => Promise<number | null>;
  #derived: { installId: string; key: Buffer } | null = null;

  constructor({ secret, getFirstInstallTime }: Options) {
    this.#secret = secret;
    this.#getFirstInstallTime = getFirstInstallTime;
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
      const key = await this.#getKey();
      const bytes = Buffer.from(blob, "base64");
      if (bytes.length < NONCE_BYTES + TAG_BYTES) throw new Error("The text is too short");
      const decipher = createDecipheriv("aes-256-gcm", key, bytes.subarray(0, NONCE_BYTES));
      decipher.setAuthTag(bytes.subarray(-TAG_BYTES));
      const plaintext = decipher.update(bytes.subarray(NONCE_BYTES, -TAG_BYTES));
      return Buffer.concat([plaintext, decipher.final()]).toString("utf8");
    } catch (error) {
      console.warn("[credentialsCrypto] decrypt failed:", errorMessage(error));
      return null;
    }
  }

  async #getKey() {
    const installId = String((await this.#getFirstInstallTime()) ?? NO_INSTALL_TIME);
    if (this.#derived?.installId !== installId) {
      const previous = this.#derived ? `...${this.#derived.installId.slice(-6)}` : "none";
      const shownId = installId.length > 6 ? `...${installId.slice(-6)}` : installId;
      console.log(`[credentialsCrypto] deriving key (installId=${shownId}, prev=${previous})`);
      const key = createHash("sha256").update(`${this.#secret}:${installId}`).digest();
      this.#derived = { installId, key };
    }
    return this.#derived.key;
  }
}
