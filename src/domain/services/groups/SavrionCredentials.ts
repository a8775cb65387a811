import type { SecureStore } from "../../../platform/SecureStore.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { maskedEmail } from "../../utils/maskedEmail.ts";
import { cookieAge, isCookieFresh } from "../../utils/sessionCookie.ts";
import { DEFAULT_BASE_URL } from "../../utils/settings.ts";
import { storedText } from "../preferences/storedText.ts";

/** The single connection of the first version, with the sync settings that still live beside it. */
export type SavrionState = {
  baseUrl: string;
  group: string;
  email: string;
  password: string;
  sessionCookie: string;
  cookieObtainedAt: string | null;
  autoSyncEnabled: boolean;
  /** 0 switches the sync in the background off. */
  syncIntervalSec: number | null;
  lastSyncAt: string | null;
  lastSyncStatus: "ok" | "partial" | "error" | null;
  lastError: string | null;
};

const KEY = "savrion_state_v1";

const DEFAULT_INTERVAL_SEC = 900;
/** No longer offered as an interval, so it reads as the default one. */
const LEGACY_DEFAULT_INTERVAL_SEC = 30;

const DEFAULTS: SavrionState = {
  baseUrl: DEFAULT_BASE_URL,
  group: "dunmara",
  email: "",
  password: "",
  sessionCookie: "",
  cookieObtainedAt: null,
  autoSyncEnabled: true,
  syncIntervalSec: DEFAULT_INTERVAL_SEC,
  lastSyncAt: null,
  lastSyncStatus: null,
  lastError: null,
};

export class SavrionCredentials {
  readonly #secureStore: SecureStore;
  readonly #readText: () => Promise<string | null>;
  readonly #inTurn = createQueue();

  constructor({ secureStore }: { secureStore: SecureStore }) {
    this.#secureStore = secureStore;
    this.#readText = storedText(secureStore, KEY, "SavrionCredentials");
  }

  async load(): Promise<SavrionState> {
    const text = await this.#readText();
    if (!text) return { ...DEFAULTS };
    try {
      const state: SavrionState = { ...DEFAULTS, ...JSON.parse(text) };
      if (state.syncIntervalSec === LEGACY_DEFAULT_INTERVAL_SEC) state.syncIntervalSec = DEFAULT_INTERVAL_SEC;
      return state;
    } catch (error) {
      console.error("[SavrionCredentials] Corrupt state, resetting:", errorMessage(error));
      return { ...DEFAULTS };
    }
  }

  /** Changes the given members. Saves run one after another: a sync that ends must not undo a new interval. */
  async save(changes: Partial<SavrionState>) {
    return await this.#inTurn(async () => {
      const state = { ...(await this.load()), ...changes };
      await this.#secureStore.setItemAsync(KEY, JSON.stringify(state));
      return state;
    });
  }

  async clear() {
    await this.#inTurn(() => this.#secureStore.deleteItemAsync(KEY));
  }

  async hasCredentials() {
    const { baseUrl, group, email, password } = await this.load();
    return Boolean(baseUrl && group && email && password);
  }

  async isCookieFresh() {
    const { sessionCookie, cookieObtainedAt } = await this.load();
    return isCookieFresh(sessionCookie, cookieObtainedAt);
  }

  /** For the log: no password, no cookie. */
  async debugSummary() {
    const state = await this.load();
    return {
      baseUrl: state.baseUrl,
      group: state.group,
      email: maskedEmail(state.email),
      hasPassword: Boolean(state.password),
      hasCookie: Boolean(state.sessionCookie),
      cookieAge: cookieAge(state.cookieObtainedAt),
      autoSyncEnabled: state.autoSyncEnabled,
      lastSyncAt: state.lastSyncAt,
      lastSyncStatus: state.lastSyncStatus,
      lastError: state.lastError,
    };
  }
}
