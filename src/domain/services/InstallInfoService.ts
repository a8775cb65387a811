import { randomBytes } from "node:crypto";
import type { SecureStore } from "../../platform/SecureStore.ts";
import { storedText } from "./preferences/storedText.ts";

const INSTALL_ID_KEY = "qel_install_id";

/** What is known about this installation. Only phones keep a record of it, so a desktop has next to nothing. */
export class InstallInfoService {
  readonly #secureStore: SecureStore;
  readonly #readInstallId: () => Promise<string | null>;
  #installId: Promise<string> | null = null;

  constructor({ secureStore }: { secureStore: SecureStore }) {
    this.#secureStore = secureStore;
    this.#readInstallId = storedText(secureStore, INSTALL_ID_KEY, "InstallInfoService");
  }

  /** A random value, made once, that no backup and no other installation has. It is as secret as a password. */
  getInstallId() {
    this.#installId ??= this.#findInstallId().catch((error) => {
      this.#installId = null;
      throw error;
    });
    return this.#installId;
  }

  async getFirstInstallTime(): Promise<number | null> {
    return null;
  }

  async getLastUpdateTime(): Promise<number | null> {
    return null;
  }

  async getApkSignatureSha256(): Promise<string | null> {
    return null;
  }

  async getRequestedPermissions(): Promise<string[]> {
    return [];
  }

  async #findInstallId() {
    const stored = await this.#readInstallId();
    if (stored) return stored;
    const installId = randomBytes(32).toString("hex");
    await this.#secureStore.setItemAsync(INSTALL_ID_KEY, installId);
    return installId;
  }
}
