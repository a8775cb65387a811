import type { SecureStore } from "../../../platform/SecureStore.ts";
import { storedText } from "../preferences/storedText.ts";

type Needs = {
  secureStore: SecureStore;
  createBackup: () => Promise<{ fileName: string }>;
};

const LAST_BACKUP_KEY = "qel_last_backup_ts";
const DAY_MS = 24 * 60 * 60 * 1000;

/** The backup that the application makes by itself at its first start of the day. */
export class DailyBackup {
  readonly #secureStore: SecureStore;
  readonly #readLastBackupAt: () => Promise<string | null>;
  readonly #createBackup: Needs["createBackup"];
  #run: Promise<void> | null = null;

  constructor({ secureStore, createBackup }: Needs) {
    this.#secureStore = secureStore;
    this.#readLastBackupAt = storedText(secureStore, LAST_BACKUP_KEY, "DatabaseService");
    this.#createBackup = createBackup;
  }

  /** Runs once per process and never fails; after a failure the next start tries again. */
  autoBackup() {
    this.#run ??= this.#autoBackup();
    return this.#run;
  }

  async #autoBackup() {
    try {
      const lastBackupAt = Number.parseInt((await this.#readLastBackupAt()) ?? "", 10);
      const now = Date.now();
      if (now - lastBackupAt <= DAY_MS) {
        console.log("[DatabaseService] ⏰ Backup already created today, skipping");
        return;
      }
      console.log("[DatabaseService] 🔒 Creating daily backup...");
      const { fileName } = await this.#createBackup();
      await this.#secureStore.setItemAsync(LAST_BACKUP_KEY, String(now));
      console.log("[DatabaseService] ✅ Daily backup created:", fileName);
    } catch (error) {
      console.warn("[DatabaseService] ⚠️ Auto-backup failed:", error);
    }
  }
}
