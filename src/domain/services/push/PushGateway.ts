import { CATEGORY_PREF_KEYS } from "../../utils/categoryPrefKeys.ts";
import { makerAddress } from "../makerAddress.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import type { PushPrefsSnapshot } from "../preferences/pushPreferences.ts";

/** Who is signed in to a group here. */
export type PushIdentity = {
  group: string;
  userLogin: string;
  userIdOnServer: number | null;
  sessionValue: string | null;
  password: string | null;
};

/** One proxy that never answers must not hold up the groups behind it. */
const LIMIT_MS = 30_000;

/**
 * The maker's server, which hears of news in the groups and passes them on to this computer. It gets the sign-ins of
 * all groups, so they go nowhere else. Answers are the HTTP status, 0 when there was no answer.
 */
export class PushGateway {
  readonly #preferences: PreferencesService;

  constructor(preferences: PreferencesService) {
    this.#preferences = preferences;
  }

  origin() {
    return makerAddress(this.#preferences);
  }

  /** Wants the news of the group to be sent to `endpoint`. */
  async register(identity: PushIdentity, endpoint: string, switches: PushPrefsSnapshot) {
    const { group, userLogin, userIdOnServer, sessionValue, password } = identity;
    const categories = [...CATEGORY_PREF_KEYS].map(([category, key]) => [category, switches[key]]);
    const body = {
      group,
      user_login: userLogin,
      user_server_id: userIdOnServer,
      endpoint,
      categories: Object.fromEntries(categories),
      platform: "desktop",
      ...(password && { group_login: { email: userLogin, password } }),
    };
    const status = await this.#post("/api/push/subscription", body, sessionValue);
    // The session has ended; the password still tells who it is.
    return status === 401 && sessionValue ? this.#post("/api/push/subscription", body, null) : status;
  }

  async remove({ group, userLogin, topic }: { group: string; userLogin: string; topic: string | null }) {
    const query = Object.entries({ group, user_login: userLogin, ...(topic && { topic }) });
    const parameters = query.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join("&");
    return send(`${await this.origin()}/api/push/subscription?${parameters}`, { method: "DELETE" });
  }

  /** Wants to hear when the document has been processed. */
  async watch(identity: PushIdentity, document: { id: string | number; title: string | null }) {
    const { group, userLogin, userIdOnServer, sessionValue } = identity;
    const body = {
      group,
      user_login: userLogin,
      user_server_id: userIdOnServer,
      document_id: document.id,
      document_title: document.title || null,
    };
    return this.#post("/api/push/watch", body, sessionValue);
  }

  async #post(path: string, body: object, sessionValue: string | null) {
    const headers = {
      "Content-Type": "application/json",
      ...(sessionValue && { "X-Savrion-Session": sessionValue }),
    };
    return send(`${await this.origin()}${path}`, { method: "POST", headers, body: JSON.stringify(body) });
  }
}

export const isAccepted = (status: number) => status >= 200 && status < 300;

async function send(url: string, request: RequestInit) {
  try {
    const signal = AbortSignal.timeout(LIMIT_MS);
    const response = await fetch(url, { ...request, redirect: "error", signal });
    await response.body?.cancel();
    return response.status;
  } catch {
    return 0;
  }
}
