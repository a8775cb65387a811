/*
 * Looks up a group on a server, founds a new one and registers accounts, all without a stored
 * connection or session. Each call checks its input first, sends through `rawFetch` and turns the
 * status into a result or an error whose text can be shown. `registrationCalls` binds one abort
 * signal to all its requests. Nothing is stored here: the cookie of a founded group goes back to
 * the caller, who has to keep it.
 */
import { cutName } from "../../utils/cutName.ts";
import { INVITE_CODE_NEEDED } from "../../utils/inviteCodeNeeded.ts";
import { AuthError, ServerError } from "../../utils/serviceErrors.ts";
import { sessionCookieOf } from "../../utils/sessionCookie.ts";
import { DEFAULT_BASE_URL } from "../../utils/settings.ts";
import { dropBody, membersOf, readAnswer, safeDetail } from "./answers.ts";
import { groupAddress } from "./CallConnections.ts";
import { path, withoutSlash } from "./paths.ts";
import { requireArgument } from "./requireArgument.ts";
import { GET_TIMEOUT_MS, rawFetch } from "./transport.ts";

export const UNKNOWN_GROUP = "Такой группы на сервере нет — проверьте её имя или ссылку";

type GroupFacts = { short_name: string; display_name: string };

/**
 * Field names are those of the JSON body, which is built from them directly.
 */
type NewGroup = {
  short_name: string;
  display_name: string;
  user_email: string;
  user_password: string;
  user_name?: string | null;
};

type NewAccount = { email: string; password: string; name: string; inviteCode?: string | null };

/** What needs no session: looking up a group, founding one, and joining one. */
export function registrationCalls(signal?: AbortSignal) {
  return {
    /** What a server tells of a group to everybody; null when it does not know the group. */
    async getGroupInfo(baseUrl = DEFAULT_BASE_URL, shortName = "") {
      // The default of an empty name ends up here, so a forgotten argument fails before anything
      // is sent.
      requireArgument(shortName, "shortName");
      // The slash is cut from the base because the path brings its own. The name is encoded: `?`
      // becomes `%3F` and cannot start a query.
      const address = withoutSlash(baseUrl) + path`/api/groups/validate/${shortName}`;
      const response = await rawFetch(address, { signal }, GET_TIMEOUT_MS);
      const { status } = response;
      // Must come before the check of `ok`, which would turn an unknown group into an error.
      if (status === 404) {
        dropBody(response);
        return null;
      }
      if (!response.ok) {
        throw new ServerError(`getGroupInfo ${status}: ${await safeDetail(response)}`, { status });
      }
      // When the server gives no usable display name, the result has an empty one, not the short
      // name.
      return readGroup(await readAnswer(response), { short_name: shortName, display_name: "" });
    },

    /** Founds a group with its first administrator, whose session the answer opens. */
    async registerGroupRaw(baseUrl: string, group: NewGroup) {
      const { short_name, display_name, user_email, user_password, user_name } = group;
      if (!baseUrl) throw new AuthError("baseUrl required");
      // Capitals pass as well, because of the `i` flag; `my_shop` fails for its underscore.
      if (!/^[a-z0-9]{3,50}$/i.test(short_name)) {
        throw new AuthError("short_name must be 3-50 latin letters/digits");
      }
      if (!display_name) throw new AuthError("display_name required");
      if (!user_email) throw new AuthError("user_email required");
      if (!user_password || user_password.length < 6) {
        throw new AuthError("user_password must be at least 6 chars");
      }
      // An empty `user_name` becomes undefined, and `JSON.stringify` then leaves the key out.
      const response = await post(`${withoutSlash(baseUrl)}/auth/register-group`, {
        short_name,
        display_name,
        user_email,
        user_password,
        user_name: user_name || undefined,
      });
      // Any other status is a failure, even 200. The number goes into the text only, so callers
      // cannot read it from `status`.
      if (response.status !== 201) {
        throw new AuthError(`Register group failed (${response.status}): ${await safeDetail(response)}`);
      }
      // Only the first cookie of the answer is looked at. Without one the group is still returned,
      // with `cookieObtainedAt` null.
      const cookie = sessionCookieOf(response.headers.getSetCookie()[0] ?? "");
      return {
        group: readGroup(await readAnswer(response), { short_name, display_name }),
        cookie,
        cookieObtainedAt: cookie ? new Date().toISOString() : null,
      };
    },

    /** Registers an account in an existing group; it opens no session. */
    async registerInGroupRaw(baseUrl: string, shortName: string, account: NewAccount) {
      const { email, password, name, inviteCode } = account;
      if (!baseUrl || !shortName) throw new AuthError("baseUrl/group required");
      if (!email) throw new AuthError("email required");
      // Two characters more than a founder's password needs in `registerGroupRaw`.
      if (!password || password.length < 8) throw new AuthError("Пароль минимум 8 символов");
      if (!name?.trim()) throw new AuthError("Укажите имя");

      // Address and name are trimmed, the password is sent exactly as typed.
      const response = await post(`${groupAddress(baseUrl, shortName)}/auth/register`, {
        email: email.trim(),
        password,
        name: name.trim(),
        invite_code: inviteCode || undefined,
      });
      const { status } = response;
      if (status === 201) return await readAnswer(response);
      // Handled before the general refusal, since it needs neither the detail nor a `status` on
      // the error.
      if (status === 429) {
        dropBody(response);
        throw new AuthError(
          "Слишком много попыток регистрации подряд (429). Подождите около минуты и попробуйте ещё раз.",
        );
      }
      throw new AuthError(refusalText(status, await safeDetail(response)), { status });
    },
  };

  // Does not judge the status; each caller does that and must read or drop the body.
  function post(url: string, body: object) {
    return rawFetch(url, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(body),
      signal,
    });
  }
}

/** What a server says of a group. A name that is missing or no text is the one it was asked for. */
function readGroup(answer: unknown, asked: GroupFacts): GroupFacts {
  // Other members that the server sent stay in the result. The two names come after the spread so
  // that the checked ones win.
  const group = membersOf<GroupFacts>(answer);
  return {
    ...group,
    short_name: cutName(group.short_name) ?? asked.short_name,
    display_name: cutName(group.display_name) ?? asked.display_name,
  };
}

/**
 * Picks the text by status first and by wording second. A 409 with "busy" matches no special case
 * and falls through to the last line, which shows code and detail.
 */
function refusalText(status: number, detail: string) {
  if (status === 404) return UNKNOWN_GROUP;
  // The wording may be English or Russian, in any case of letters.
  const isKnown = /already registered|already exists|существует/i.test(detail);
  if ((status === 409 || status === 400) && isKnown) {
    return "Пользователь с таким email в этой группе уже есть — попробуйте войти.";
  }
  if (status === 403) {
    // "A valid Invite Code is required" asks for a code; any other 403, such as "disabled", means
    // that registration is closed.
    return /invite code/i.test(detail) ? INVITE_CODE_NEEDED : `Регистрация в этой группе закрыта: ${detail}`;
  }
  return `Не удалось зарегистрироваться (код ${status}): ${detail}`;
}
