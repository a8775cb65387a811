import type { SecureStore } from "../../../platform/SecureStore.ts";
import { storedText } from "../preferences/storedText.ts";

type Needs = {
  secureStore: SecureStore;
  /** Resolves when the user's backups folder is known; until then backups would go to another one. */
  prepareFolder: () => Promise<unknown>;
  createBackup: () => Promise<{ fileName: string }>;
};

const LAST_BACKUP_KEY = "qel_last_backup_ts";
const DAY_MS = 24 * 60 * 60 * 1000;

/** The backup that the application makes by itself at its first start of the day. */
export class DailyBackup {
  readonly #secureStore: SecureStore;
  readonly #readLastBackupAt: () => Promise<string | null>;
  readonly #prepareFolder: Needs["prepareFolder"];
  readonly #createBackup: Needs["createBackup"];

  constructor({ secureStore, prepareFolder, createBackup }: Needs) {
    this.#secureStore = secureStore;
    this.#readLastBackupAt = storedText(secureStore, LAST_BACKUP_KEY, "DatabaseService");
    this.#prepareFolder = prepareFolder;
    this.#createBackup = createBackup;
  }

  /** Never fails; after a failure the next start tries again. */
  async makeWhenDue() {
    try {
      const lastBackupAt = Number.parseInt((await this.#readLastBackupAt()) ?? "", 10);
      const now = Date.now();
      if (now - lastBackupAt <= DAY_MS) {
        console.log("[DatabaseService] ⏰ Backup already created today, skipping");
        return;
      }
      console.log("[DatabaseService] 🔒 Creating daily backup...");
      await this.#prepareFolder();
      const { fileName } = await this.#createBackup();
      await this.#secureStore.setItemAsync(LAST_BACKUP_KEY, String(now));
      console.log("[DatabaseService] ✅ Daily backup created:", fileName);
    } catch (error) {
      console.warn("[DatabaseService] ⚠️ Auto-backup failed:", error);
    }
  }
}
