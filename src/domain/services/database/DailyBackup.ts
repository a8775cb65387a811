import type { SecureStore } from "../../../platform/SecureStore.ts";
import { storedText } from "../preferences/storedText.ts";

type Needs = {
  secureStore: SecureStore;
  createBackup: () => Promise<{ fileName: string }>;
};

const LAST_BACKUP_KEY = "qel_last_backup_ts";
const HOUR_MS = 60 * 60 * 1000;
const DAY_MS = 24 * HOUR_MS;
/** Whoever starts a little earlier than the day before gets his backup all the same. */
const TOLERANCE_MS = 15 * 60 * 1000;

/** The backup that the application makes by itself once a day. */
export class DailyBackup {
  readonly #secureStore: SecureStore;
  readonly #readLastBackupAt: () => Promise<string | null>;
  readonly #createBackup: Needs["createBackup"];
  #firstLook: Promise<void> | null = null;
  #isPaused = false;

  constructor({ secureStore, createBackup }: Needs) {
    this.#secureStore = secureStore;
    this.#readLastBackupAt = storedText(secureStore, LAST_BACKUP_KEY, "DatabaseService");
    this.#createBackup = createBackup;
  }

  /**
   * Makes one when it is due, and looks again every hour, since many never quit. Only the first call of a process does
   * anything. It ends after the first look and never fails: what went wrong is tried again an hour later.
   */
  autoBackup() {
    this.#firstLook ??= this.#backUpWhenDue();
    return this.#firstLook;
  }

  /** While the application quits a backup would only be cut off. */
  pause() {
    this.#isPaused = true;
  }

  resume() {
    this.#isPaused = false;
  }

  async #backUpWhenDue() {
    try {
      if (!this.#isPaused) await this.#backUpOncePerDay();
    } catch (error) {
      console.warn("[DatabaseService] ⚠️ Auto-backup failed:", error);
    }
    setTimeout(() => void this.#backUpWhenDue(), HOUR_MS).unref();
  }

  async #backUpOncePerDay() {
    const lastBackupAt = Number.parseInt((await this.#readLastBackupAt()) ?? "", 10);
    const now = Date.now();
    // A clock that was ahead may have left a time that is years away.
    if (lastBackupAt <= now && now - lastBackupAt <= DAY_MS - TOLERANCE_MS) {
      console.log("[DatabaseService] ⏰ Backup already created today, skipping");
      return;
    }
    console.log("[DatabaseService] 🔒 Creating daily backup...");
    const { fileName } = await this.#createBackup();
    await this.#secureStore.setItemAsync(LAST_BACKUP_KEY, String(now));
    console.log("[DatabaseService] ✅ Daily backup created:", fileName);
  }
}
