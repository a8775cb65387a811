import { requireArgument } from "./requireArgument.ts";

type Id = string | number;

/** A path whose ids are encoded: those from links and notifications can hold anything. */
export function path(words: TemplateStringsArray, ...ids: Id[]) {
  // However they are encoded, these two lead to another path.
  requireArgument(!ids.some((id) => id === "." || id === ".."), "id");
  return String.raw({ raw: words }, ...ids.map(encodeURIComponent));
}

/** Adds the query keys that have a value, in their order. */
export function withQuery(address: string, keys: Record<string, string | number | null | undefined>) {
  const given = Object.entries(keys).filter(([, value]) => value != null && value !== "");
  const query = new URLSearchParams(given.map(([key, value]) => [key, String(value)]));
  return given.length ? `${address}?${query}` : address;
}

export const withoutSlash = (address: string) => address.replace(/(?<!\/)\/+$/, "");
