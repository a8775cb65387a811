import { requireWindowGroup } from "../groups/WindowGroupContext.ts";

/** How the server knows a document. */
type Identity = { serverId?: number | string | null; uuid?: string | null };

type Tombstone = Identity & { group: string; expiresAt: number };

const TIME_TO_LIVE_MS = 10 * 60 * 1000;

/**
 * The documents that were deleted from here during the last minutes. A list that was asked for before the deletion, or
 * that the server has not renewed yet, would bring them back.
 */
export class DocTombstones {
  #tombstones: Tombstone[] = [];

  rememberDocTombstone({ serverId, uuid }: Identity) {
    const now = Date.now();
    this.#tombstones = this.#tombstones.filter(({ expiresAt }) => expiresAt >= now);
    this.#tombstones.push({ group: requireWindowGroup(), serverId, uuid, expiresAt: now + TIME_TO_LIVE_MS });
  }

  isDocTombstoned(document: Identity) {
    const group = requireWindowGroup();
    const now = Date.now();
    return this.#tombstones.some(
      (deleted) => deleted.group === group && deleted.expiresAt >= now && isSame(deleted, document),
    );
  }
}

/** A server that was set up anew gives its ids once more, so they count only where a uuid is missing. */
function isSame(a: Identity, b: Identity) {
  if (a.uuid && b.uuid) return a.uuid === b.uuid;
  return a.serverId != null && b.serverId != null && String(a.serverId) === String(b.serverId);
}
