import { errorMessage } from "../../utils/errorMessage.ts";
import { AuthError, isSignInPaused } from "../../utils/serviceErrors.ts";
import { sessionCookieOf } from "../../utils/sessionCookie.ts";
import type { GroupConnection } from "../groups/GroupCredentialsStore.ts";
import { dropBody, readAnswer, safeDetail } from "./answers.ts";
import {
  type CallConnection,
  type CallConnections,
  type ClientStores,
  groupAddress,
} from "./CallConnections.ts";
import { UNKNOWN_GROUP } from "./registration.ts";
import { rawFetch } from "./transport.ts";
import { readUser, type UserResponse } from "./users.ts";

/** Longer than the minute for which the server refuses further attempts. */
const PAUSE_MS = 65_000;

/** Whoever left the group instead would lose its data on this computer. */
const RENEW_SIGN_IN = "Нажмите «Сменить вход» у этой группы — документы и чаты на этом компьютере останутся.";

/** Signs in, group by group, and keeps the sessions in the stored connections. */
export class Sessions {
  readonly #stores: ClientStores;
  readonly #connections: CallConnections;
  readonly #loginInflight = new Map<string, Promise<UserResponse>>();
  /** By server: it counts the attempts of all its groups together. The clock of the computer can be set back. */
  readonly #loginCooldown = new Map<string, { until: number; error: unknown }>();
  readonly #signInCounts = new Map<string, number>();

  constructor(stores: ClientStores, connections: CallConnections) {
    this.#stores = stores;
    this.#connections = connections;
  }

  /** Signs the calling group in with its stored credentials. All who ask meanwhile share one attempt. */
  async login(signal?: AbortSignal) {
    return await this.#signIn(await this.#connections.loadActive(), signal);
  }

  /**
   * Gets a new session for a connection whose session was refused. Of many calls refused together, those that
   * hear of it after the first has signed in find the new session there: `count` is `signInCount` at their start.
   */
  async reloginFor401({ group }: CallConnection, count: number, signal?: AbortSignal) {
    const connection = await this.#connections.ofGroup(group);
    const isRunning = this.#loginInflight.has(accountOf(connection));
    if (!isRunning && this.signInCount(connection) > count) return;
    try {
      await this.#signIn(connection, signal);
    } catch (error) {
      if (!(error instanceof AuthError) || error.status !== 401) throw error;
      throw new AuthError(
        `Сессия истекла, а автоматический вход не удался: сервер не принял сохранённые email и пароль. ${RENEW_SIGN_IN}`,
        { status: 401, cause: error },
      );
    }
  }

  /** How often the group of this connection has signed in since the application started. */
  signInCount({ baseUrl, group }: CallConnection) {
    return this.#signInCounts.get(groupAddress(baseUrl, group)) ?? 0;
  }

  /** Signs one connected group in, whichever is active, and answers its user. */
  async loginForGroup(shortName: string, signal?: AbortSignal) {
    if (!shortName) throw new AuthError("shortName required");
    const record = await this.#stores.groupCredentials.get(shortName);
    const { base_url: baseUrl, email, password } = record ?? {};
    if (!baseUrl || !email || !password) throw new AuthError(`Group "${shortName}" missing credentials`);
    const signedIn = await loginRaw({ baseUrl, group: shortName, email, password }, signal);
    await this.#stores.groupCredentials.update(shortName, sessionMembers(signedIn), isStillOf(email));
    return signedIn.user;
  }

  /** Forgets the session of the first version's connection; the groups keep theirs. */
  async logout() {
    await this.#stores.savrionCredentials.save({ sessionCookie: "", cookieObtainedAt: null });
  }

  /** A stopped call only leaves: others may wait for the same attempt, and the next call needs its session. */
  async #signIn(connection: CallConnection, signal?: AbortSignal) {
    signal?.throwIfAborted();
    const account = accountOf(connection);
    let attempt = this.#loginInflight.get(account);
    if (!attempt) {
      attempt = this.#attempt(connection).finally(() => this.#loginInflight.delete(account));
      this.#loginInflight.set(account, attempt);
    }
    return await unlessAborted(attempt, signal);
  }

  async #attempt(connection: CallConnection) {
    const { baseUrl } = connection;
    const pause = this.#loginCooldown.get(baseUrl);
    if (pause && performance.now() < pause.until) throw pause.error;
    try {
      return await this.#signInOnce(connection);
    } catch (error) {
      if (isSignInPaused(error)) {
        this.#loginCooldown.set(baseUrl, { until: performance.now() + PAUSE_MS, error });
      }
      throw error;
    }
  }

  async #signInOnce(connection: CallConnection) {
    const { baseUrl, group, email, password } = connection;
    const items = { "адрес сервера": baseUrl, "имя группы": group, email, пароль: password };
    const missing = Object.entries(items).flatMap(([item, value]) => (value ? [] : [item]));
    if (missing.length) {
      throw new AuthError(`Нет учётных данных (${missing.join(", ")}). ${RENEW_SIGN_IN}`);
    }
    const signedIn = await loginRaw(connection);
    // Whoever has changed the login meanwhile has a session, and this one would take its place.
    if ((await this.#connections.ofGroup(group)).email !== email) return signedIn.user;
    this.#signInCounts.set(groupAddress(baseUrl, group), this.signInCount(connection) + 1);
    await this.#store(connection, signedIn);
    await this.#storeActiveUserIsAdmin(group, signedIn.user);
    return signedIn.user;
  }

  async #store({ group, email }: CallConnection, signedIn: SignedIn) {
    const { groupCredentials } = this.#stores;
    const { user, cookie, cookieObtainedAt } = signedIn;
    try {
      if (user.id) await groupCredentials.update(group, sessionMembers(signedIn), isStillOf(email));
      else await groupCredentials.setSessionCookie(group, cookie, cookieObtainedAt, isStillOf(email));
    } catch (error) {
      console.warn("[SavrionClient] persist user_id_on_server failed:", errorMessage(error));
    }
  }

  /** The flag speaks of the active group only, whichever window made it sign in. */
  async #storeActiveUserIsAdmin(group: string, user: UserResponse) {
    const { preferences } = this.#stores;
    try {
      const { activeGroupId } = await preferences.load();
      if (activeGroupId === group) await preferences.setActiveUserIsAdmin(user.is_admin === true);
    } catch (error) {
      console.warn("[SavrionClient] persist is_admin failed:", errorMessage(error));
    }
  }
}

/** Between a sign-in and its answer the user may have changed the login. */
const isStillOf = (email: string) => (stored: GroupConnection) => stored.email === email;

const accountOf = ({ baseUrl, group, email }: CallConnection) => `${groupAddress(baseUrl, group)} ${email}`;

type SignedIn = Awaited<ReturnType<typeof loginRaw>>;
type Credentials = Pick<CallConnection, "baseUrl" | "group" | "email" | "password">;

/** Only asks the server; what is stored stays as it is. */
export async function loginRaw({ baseUrl, group, email, password }: Credentials, signal?: AbortSignal) {
  if (!baseUrl || !group || !email || !password) throw new AuthError("Missing credentials");
  const response = await rawFetch(`${groupAddress(baseUrl, group)}/auth/login`, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ email, password }),
    signal,
  });
  const { status } = response;
  if (status === 429) {
    dropBody(response);
    throw new AuthError(
      "Слишком много попыток входа подряд (429). Подождите около минуты — приложение повторит подключение само.",
    );
  }
  if (status === 401) {
    dropBody(response);
    throw new AuthError("Неверный email или пароль — проверьте данные и попробуйте ещё раз", { status });
  }
  if (status === 404) {
    dropBody(response);
    throw new AuthError(UNKNOWN_GROUP, { status });
  }
  if (status !== 200) {
    throw new AuthError(`Не удалось войти (код ${status}): ${await safeDetail(response)}`, { status });
  }
  const [setCookie] = response.headers.getSetCookie();
  if (!setCookie) {
    dropBody(response);
    throw new AuthError("Login succeeded but no Set-Cookie returned");
  }
  return {
    user: readUser(await readAnswer(response)),
    cookie: sessionCookieOf(setCookie),
    cookieObtainedAt: new Date().toISOString(),
  };
}

/** What `work` comes to, or the signal's reason as soon as nobody wants to know any more. */
async function unlessAborted<Result>(work: Promise<Result>, signal?: AbortSignal) {
  if (!signal) return await work;
  const stopped = Promise.withResolvers<never>();
  const stop = () => stopped.reject(signal.reason);
  signal.addEventListener("abort", stop);
  try {
    return await Promise.race([stopped.promise, work]);
  } finally {
    signal.removeEventListener("abort", stop);
  }
}

/** What the connection of a group keeps of a sign-in. */
export function sessionMembers({ user, cookie, cookieObtainedAt }: SignedIn) {
  return { session_cookie: cookie, cookie_obtained_at: cookieObtainedAt, ...userMembers(user) };
}

/** What it keeps of the user. */
export function userMembers(user: UserResponse) {
  return {
    user_id_on_server: user.id ?? null,
    user_name: user.name || null,
    user_is_admin: user.is_admin ? 1 : 0,
    user_role: user.role?.name || null,
  } as const;
}
