// The server ends a session after a day; the hour less keeps a call from starting with one about to end.
const FRESH_MS = 23 * 60 * 60 * 1000;
const MINUTE_MS = 60 * 1000;

/** The name=value pair of the first cookie that a Set-Cookie header sets. */
export function sessionCookieOf(setCookie: string) {
  return setCookie.split(";", 1)[0] ?? "";
}

export function isCookieFresh(cookie: string | null | undefined, obtainedAt: string | null | undefined) {
  if (!cookie || !obtainedAt) return false;
  // An unreadable time makes this NaN, which is not fresh.
  return Date.now() - Date.parse(obtainedAt) < FRESH_MS;
}

/** How old a cookie is, for the log. */
export function cookieAge(obtainedAt: string | null | undefined) {
  return obtainedAt ? `${Math.round((Date.now() - Date.parse(obtainedAt)) / MINUTE_MS)}min` : "(none)";
}
