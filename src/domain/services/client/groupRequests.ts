import { AuthError } from "../../utils/serviceErrors.ts";
import { sessionCookieOf } from "../../utils/sessionCookie.ts";
import { checkStatus, dropBody, readAnswer } from "./answers.ts";
import { type CallConnection, type CallConnections, groupAddress } from "./CallConnections.ts";
import type { Sessions } from "./Sessions.ts";
import { DEFAULT_TIMEOUT_MS, GET_TIMEOUT_MS, type RequestParts, rawFetch } from "./transport.ts";

type Method = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";

export type GroupRequests = ReturnType<typeof groupRequests>;
export type Request = GroupRequests["request"];

/** Requests under the address of the calling group, with its session. The signal ends them all. */
export function groupRequests(connections: CallConnections, sessions: Sessions, signal?: AbortSignal) {
  /**
   * Sends JSON and answers the parsed JSON, null for an empty answer, the text of anything else. `Answer` is what
   * the service promises; nothing checks it here.
   */
  async function request<Answer>(
    method: Method,
    path: string,
    { body, timeoutMs }: { body?: object; timeoutMs?: number } = {},
  ): Promise<Answer> {
    const response = await send(path, () => ({
      method,
      headers: { Accept: "application/json", ...(body && { "Content-Type": "application/json" }) },
      body: body && JSON.stringify(body),
      timeoutMs: timeoutMs ?? (method === "GET" ? GET_TIMEOUT_MS : DEFAULT_TIMEOUT_MS),
    }));
    if (response.status === 401) {
      dropBody(response);
      throw new AuthError("Auth failed after re-login attempt");
    }
    await checkStatus(response);
    return (await readAnswer(response)) as Answer;
  }

  /** Sends what `compose` makes for each attempt. File transfers may leave the stored session as it is. */
  async function send(
    path: string,
    compose: () => RequestParts & { timeoutMs: number },
    { name, keepsCookie = true }: { name?: string; keepsCookie?: boolean } = {},
  ) {
    return await inSession(name, async (connection) => {
      const signInCount = sessions.signInCount(connection);
      const { timeoutMs, headers, ...parts } = compose();
      const response = await rawFetch(
        `${addressOf(connection)}/${path.replace(/^\//, "")}`,
        { ...parts, headers: { ...headers, ...cookieHeader(connection) }, signal },
        timeoutMs,
      );
      const [setCookie] = response.headers.getSetCookie();
      const isOwnAnswer = new URL(response.url).origin === new URL(connection.baseUrl).origin;
      // An answer to a session that has been replaced meanwhile must not overwrite the new one.
      if (setCookie && keepsCookie && isOwnAnswer && sessions.signInCount(connection) === signInCount) {
        await connections.persistCookie(connection, sessionCookieOf(setCookie));
      }
      return response;
    });
  }

  /**
   * When the server refuses the session of the first attempt, signs in and makes a second one. The answer is a 401
   * only when that was refused, too. `name` tells the log which call it was.
   */
  async function inSession<Answer extends { status: number }>(
    name: string | undefined,
    attempt: (connection: CallConnection) => Promise<Answer>,
  ) {
    const connection = await connections.loadActive();
    const signInCount = sessions.signInCount(connection);
    const answer = await attempt(connection);
    if (answer.status !== 401) return answer;

    if (answer instanceof Response) dropBody(answer);
    console.warn(`[SavrionClient] ${name ? `${name} ` : ""}401 — re-logging in`);
    await sessions.reloginFor401(connection, signInCount, signal);
    return await attempt(await connections.loadActive());
  }

  return { request, send, inSession, signal };
}

export function addressOf({ baseUrl, group }: CallConnection) {
  if (!baseUrl || !group) throw new AuthError("Missing baseUrl/group");
  return groupAddress(baseUrl, group);
}

export function cookieHeader({ sessionCookie }: CallConnection): Record<string, string> {
  return sessionCookie ? { Cookie: sessionCookie } : {};
}
