import type { SQLiteDatabase } from "../../../platform/SQLite.ts";
import { createArticleRepository } from "../../repositories/ArticleRepository.ts";
import { createConferenceRepository } from "../../repositories/ConferenceRepository.ts";
import {
  EntitySyncMapRepository,
  type MappedType,
  PERHAPS_SENT,
} from "../../repositories/EntitySyncMapRepository.ts";
import type { SyncedRow } from "../../repositories/syncedRows.ts";
import { createTagRepository } from "../../repositories/TagRepository.ts";
import { contentDigest } from "./contentDigest.ts";

/** For a database out of a backup: what waits in it may have reached the server since the backup was made. */
export async function notePerhapsSent(db: SQLiteDatabase) {
  const openDb = async () => db;
  const syncMap = new EntitySyncMapRepository(openDb);
  await note("tag", createTagRepository(openDb));
  await note("article", createArticleRepository(openDb));
  await note("conference", createConferenceRepository(openDb));

  async function note(type: MappedType, rows: { getPendingPush: () => Promise<SyncedRow[]> }) {
    for (const row of await rows.getPendingPush()) {
      const { id, updated_at, server_id } = row;
      const digest = contentDigest(type, row);
      await syncMap.noteSent(type, { id, server_id: server_id ?? PERHAPS_SENT, updated_at, digest });
    }
  }
}
