import { bufferWithTimeout } from "../../src/domain/services/client/answers.ts";
import { fetchFromUpdateHost } from "../../src/domain/services/updates/fetchFromUpdateHost.ts";
import type { UpdateManifest } from "../../src/domain/utils/bridgeEvents.ts";
import { Deadline } from "./Deadline.ts";

const MANIFEST_TIMEOUT_MS = 20_000;
const BODY_LIMIT_MS = 60_000;
const MAX_BYTES = 1024 * 1024;

const NO_ANSWER = "Сервер обновлений не отвечает";
/** The channel has no build, or none any more. */
const NOTHING_PUBLISHED = [204, 404];

/** What the server offers; null when it offers nothing. */
export async function fetchManifest(url: string, userAgent: string): Promise<UpdateManifest | null> {
  const deadline = new Deadline();
  try {
    deadline.set(MANIFEST_TIMEOUT_MS, NO_ANSWER);
    const headers = { "Cache-Control": "no-cache", "User-Agent": userAgent };
    const response = await fetchFromUpdateHost(url, { headers, signal: deadline.signal });
    if (NOTHING_PUBLISHED.includes(response.status)) return null;
    if (!response.ok) throw new Error(`manifest HTTP ${response.status}`);
    deadline.set(BODY_LIMIT_MS, NO_ANSWER);
    return toManifest(JSON.parse((await bufferWithTimeout(response, { maxBytes: MAX_BYTES })).toString()));
  } finally {
    deadline.end();
  }
}

/** What the screens could not show is left out; builds and sizes are read as numbers where they are used. */
function toManifest(json: unknown): UpdateManifest | null {
  if (json === null) return null;
  if (typeof json !== "object") throw new Error("manifest is no object");
  const { version, url, sha256, notes, patches, ...others } = json as Record<string, unknown>;
  const text = (value: unknown) => (value === undefined || value === null ? undefined : String(value));
  return {
    ...others,
    version: text(version) ?? "",
    url: text(url) ?? "",
    sha256: text(sha256),
    notes: text(notes),
    patches: Array.isArray(patches) ? patches.filter((patch) => typeof patch === "object" && patch) : [],
  };
}
