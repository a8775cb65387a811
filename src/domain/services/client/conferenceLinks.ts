/*
 * Looks up and joins conferences by invite link in a group other than the current one. Both ways
 * in build the same path and body and share `send` and `answerOf`; they differ in where the base
 * address comes from and in whether a cookie goes along. Requests go straight to `rawFetch`, so a
 * 401 ends the call instead of leading to a new sign-in.
 */
import type { LinkKind } from "../../utils/parseConferenceLinkHash.ts";
import { AuthError, ClientError } from "../../utils/serviceErrors.ts";
import { DEFAULT_BASE_URL } from "../../utils/settings.ts";
import { checkStatus, dropBody, readAnswer } from "./answers.ts";
import { type CallConnections, groupAddress } from "./CallConnections.ts";
import type { ConferenceGuestInfo, JoinAnswer } from "./conferences.ts";
import { addressOf, cookieHeader } from "./groupRequests.ts";
import { path, withoutSlash } from "./paths.ts";
import { DEFAULT_TIMEOUT_MS, GET_TIMEOUT_MS, rawFetch } from "./transport.ts";

type LinkGuest = { full_name: string; password?: string | null };

/**
 * Invite links of other groups than the calling one: a server knows a link only under the address of its group.
 * They go with the session of another connected group, or with none; neither signs in nor stores anything.
 */
export function conferenceLinkCalls(connections: CallConnections, signal?: AbortSignal) {
  return {
    linkInfoViaGroup: async (shortName: string, kind: LinkKind, hash: string) =>
      (await requestViaGroup(shortName, linkPath(kind, hash))) as ConferenceGuestInfo,

    linkJoinViaGroup: async (shortName: string, kind: LinkKind, hash: string, guest: LinkGuest) =>
      (await requestViaGroup(shortName, joinPath(kind, hash), joinBody(kind, guest))) as JoinAnswer,

    linkInfoAnonymous: async (origin: string, shortName: string, kind: LinkKind, hash: string) =>
      (await requestLinkAnonymous(origin, shortName, linkPath(kind, hash))) as ConferenceGuestInfo,

    linkJoinAnonymous: async (
      origin: string,
      shortName: string,
      kind: LinkKind,
      hash: string,
      guest: LinkGuest,
    ) =>
      (await requestLinkAnonymous(
        origin,
        shortName,
        joinPath(kind, hash),
        joinBody(kind, guest),
      )) as JoinAnswer,
  };

  async function requestViaGroup(shortName: string, address: string, body?: object) {
    const connection = await connections.ofGroup(shortName);
    // Without a base address there is nowhere to send to, so the call fails before any request;
    // status 0 marks that no server answered.
    if (!connection.baseUrl) throw new ClientError(`Нет данных группы «${shortName}»`, { status: 0 });
    const response = await send(addressOf(connection) + address, body, cookieHeader(connection));
    // Must come before `answerOf`, whose `checkStatus` would turn the 401 into a `ClientError`.
    // The anonymous way has no session that could expire and leaves it at that.
    if (response.status === 401) {
      dropBody(response);
      throw new AuthError("Сессия группы истекла");
    }
    return await answerOf(response);
  }

  async function requestLinkAnonymous(origin: string, shortName: string, address: string, body?: object) {
    const baseUrl = withoutSlash(origin) || DEFAULT_BASE_URL;
    return await answerOf(await send(groupAddress(baseUrl, shortName) + address, body));
  }

  // The presence of a body decides three things at once: POST instead of GET, the content type,
  // and which timeout applies.
  function send(url: string, body?: object, headers: Record<string, string> = {}) {
    return rawFetch(
      url,
      {
        method: body ? "POST" : "GET",
        headers: {
          Accept: "application/json",
          ...(body && { "Content-Type": "application/json" }),
          ...headers,
        },
        body: body && JSON.stringify(body),
        signal,
      },
      body ? DEFAULT_TIMEOUT_MS : GET_TIMEOUT_MS,
    );
  }
}

async function answerOf(response: Response) {
  // Comes first because a response body can be read only once: a failed one is used up for the
  // error, a good one is left untouched for `readAnswer`.
  await checkStatus(response);
  return await readAnswer(response);
}

function linkPath(kind: LinkKind, hash: string) {
  return kind === "moderator"
    ? path`/api/conferences/moderator/${hash}`
    : path`/api/conferences/guest/${hash}`;
}

/**
 * A plain template, as `linkPath` has already escaped the hash: `a/b?` is `a%2Fb%3F` by then.
 */
const joinPath = (kind: LinkKind, hash: string) => `${linkPath(kind, hash)}/join`;

/** A moderator link needs no password. */
function joinBody(kind: LinkKind, { full_name, password }: LinkGuest) {
  // `JSON.stringify` leaves out undefined members, so an empty or null password is not sent at
  // all.
  return { full_name, password: kind === "moderator" ? undefined : password || undefined };
}
