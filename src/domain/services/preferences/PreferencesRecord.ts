import type { SecureStore } from "../../../platform/SecureStore.ts";
import type { CredentialsMirrorRepository } from "../../repositories/CredentialsMirrorRepository.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { DEFAULTS, type Preferences } from "./Preferences.ts";
import { storedText } from "./storedText.ts";
import { legacyUpdateChanges } from "./updatePreferences.ts";

const KEY = "qel_preferences_v1";

/** The stored settings, one record for all groups and windows. Every answer is a copy. */
export class PreferencesRecord {
  readonly #secureStore: SecureStore;
  readonly #mirror: CredentialsMirrorRepository;
  readonly #readText: () => Promise<string | null>;
  readonly #inTurn = createQueue();

  constructor({ secureStore, mirror }: { secureStore: SecureStore; mirror: CredentialsMirrorRepository }) {
    this.#secureStore = secureStore;
    this.#mirror = mirror;
    this.#readText = storedText(secureStore, KEY, "PreferencesService");
  }

  async load(): Promise<Preferences> {
    const text = await this.#readText();
    if (!text) return structuredClone(DEFAULTS);
    try {
      return { ...structuredClone(DEFAULTS), ...JSON.parse(text) };
    } catch (error) {
      console.error("[PreferencesService] Коррапт, сбрасываем:", errorMessage(error));
      return structuredClone(DEFAULTS);
    }
  }

  /** Changes the given keys and answers the whole new record. */
  save(partial: Partial<Preferences>) {
    return this.change(() => partial);
  }

  /** A change that depends on the record; no other one comes between. Null leaves the record as it is. */
  change(decide: (record: Preferences) => Partial<Preferences> | null) {
    return this.#inTurn(async () => {
      const current = await this.load();
      const changes = decide(current);
      if (!changes) return current;
      const { record } = await this.#store({ ...current, ...changes }, "mirror save failed (non-fatal):");
      return record;
    });
  }

  /** Makes `partial` the whole record; keys that it lacks fall back to their defaults. */
  async replaceAll(partial: Partial<Preferences> | null) {
    const { record, mirrored } = await this.#inTurn(() =>
      this.#store({ ...DEFAULTS, ...partial }, "replaceAll mirror sync failed:"),
    );
    await mirrored;
    return record;
  }

  async clear() {
    await this.#inTurn(async () => {
      await this.#secureStore.deleteItemAsync(KEY);
      this.#mirror.clearPreferences().catch((error) => {
        console.warn("[PreferencesService] mirror clear failed (non-fatal):", errorMessage(error));
      });
    });
  }

  /** Turns the yes-or-no update settings of earlier versions into modes; null when there were none. */
  async migrateUpdatePrefs() {
    const stored = await this.#inTurn(async () => {
      const changes = legacyUpdateChanges(await this.#readText());
      if (!changes) return null;
      console.log("[PreferencesService] migrateUpdatePrefs:", changes);
      // Members without a value are left out of the stored text, which removes the old settings.
      const changed = { ...(await this.load()), ...changes };
      return await this.#store(changed, "migrateUpdatePrefs mirror sync failed (non-fatal):");
    });
    await stored?.mirrored;
    return stored?.record ?? null;
  }

  /** The copy in the database is made afterwards; `mirrored` ends with it and never fails. */
  async #store(changed: Preferences, mirrorWarning: string) {
    const text = JSON.stringify(changed);
    await this.#secureStore.setItemAsync(KEY, text);
    const record: Preferences = JSON.parse(text);
    const mirrored = this.#mirror.savePreferences(record).catch((error) => {
      console.warn(`[PreferencesService] ${mirrorWarning}`, errorMessage(error));
    });
    return { record, mirrored };
  }
}
