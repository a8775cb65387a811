import { ALLOWED_HOSTS, DEFAULT_BASE_URL, WEB_HOSTS } from "./settings.ts";

/** This computer, and the same seen from a phone emulator on it. */
const DEV_HOSTS = ["127.0.0.1", "10.0.2.2", "localhost"];

/** Beginnings of private and reserved addresses. */
const BLOCKED_IP_PREFIXES = [
  "10.",
  ...Array.from({ length: 16 }, (_, i) => `172.${16 + i}.`),
  "192.168.",
  "169.254.",
  "0.0.0.0",
  "::1",
  "fc",
  "fd",
  "fe80",
];

/** Where cloud machines tell their secrets to whoever asks from inside. */
const BLOCKED_HOSTNAMES = ["metadata", "metadata.google.internal"];

/** Passwords go to this address, so only the service's own servers and this computer will do. */
export function isValidSavrionBaseUrl(address: unknown) {
  if (typeof address !== "string") return false;
  const text = address.trim();
  if (!/^https:\/\/[^/@]*(\/|$)/i.test(text) || !URL.canParse(text)) return false;
  const host = new URL(text).hostname.toLowerCase();
  if (BLOCKED_HOSTNAMES.includes(host)) return false;
  const isDevHost = DEV_HOSTS.includes(host);
  if (BLOCKED_IP_PREFIXES.some((prefix) => host.startsWith(prefix))) return isDevHost;
  return isDevHost || ALLOWED_HOSTS.includes(host);
}

/** Browsers show it in copied addresses, and the servers answer as well without it. */
export const withoutWww = (address: string) => address.replace(/^(\s*https:\/\/)www\./i, "$1");

/** Whether two addresses lead to the same groups, as all of the service's own do. */
export function isSameServer(address: string, other: string) {
  return serverOf(address) === serverOf(other);
}

function serverOf(address: string) {
  const url = URL.parse(withoutWww(address).trim());
  if (!url) return address;
  const host = WEB_HOSTS.includes(url.host) ? DEFAULT_BASE_URL : url.host;
  return host + url.pathname.replace(/(?<!\/)\/+$/, "");
}
