/*
 * Wires one database opener and one client into the repositories and the syncs built on them, and
 * returns them as one object. The order follows need: syncLog comes before inheritedLinks, tagSync
 * and docTombstones before documentSync, documentSync before documentLists. Callers get the same
 * repository instances that the syncs work with, so a second call gives a separate set with
 * tombstones of its own.
 */
import type { OpenDb } from "../../db/OpenDb.ts";
import { createArticleRepository } from "../../repositories/ArticleRepository.ts";
import { createConferenceRepository } from "../../repositories/ConferenceRepository.ts";
import { createDialogRepository } from "../../repositories/DialogRepository.ts";
import { createDocumentRepository } from "../../repositories/DocumentRepository.ts";
import { EntitySyncMapRepository } from "../../repositories/EntitySyncMapRepository.ts";
import { InheritedLinks } from "../../repositories/InheritedLinks.ts";
import { MessageRepository } from "../../repositories/MessageRepository.ts";
import { SyncLogRepository } from "../../repositories/SyncLogRepository.ts";
import { createTagRepository } from "../../repositories/TagRepository.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import { DocumentLists } from "../documents/DocumentLists.ts";
import { createArticleSync } from "./ArticleSync.ts";
import { createConferenceSync } from "./ConferenceSync.ts";
import { createDialogSync } from "./DialogSync.ts";
import { DocTombstones } from "./DocTombstones.ts";
import { createDocumentSync } from "./DocumentSync.ts";
import type { News } from "./entitySync.ts";
import type { Transaction } from "./pullList.ts";
import { createTagSync } from "./TagSync.ts";

type Needs = { openDb: OpenDb; client: SavrionClient; tellUser?: (news: News) => void };

/** The mirrors of what the groups' servers have, and what keeps them in step. */
export function createSyncServices({ openDb, client, tellUser }: Needs) {
  const syncLog = new SyncLogRepository(openDb);
  const syncMap = new EntitySyncMapRepository(openDb);
  const inheritedLinks = new InheritedLinks(openDb, syncLog);
  const tags = createTagRepository(openDb);
  // The database is asked for again with each transaction, so a task runs on whatever openDb
  // answers at that moment.
  const transaction: Transaction = async (task) => (await openDb()).withTransactionAsync(task);
  const core = {
    syncLog,
    syncMap,
    inheritedLinks,
    transaction,
    async tellUser(news: News) {
      // Nothing waits here for the news to be shown: the sync goes on once whenKept has the
      // callback. Without a tellUser the callback does nothing.
      (await openDb()).whenKept(() => tellUser?.(news));
    },
  };
  const tagSync = createTagSync({ ...core, tags, client });

  const articles = createArticleRepository(openDb);
  const articleSync = createArticleSync({ ...core, articles, client });

  const documents = createDocumentRepository(openDb);
  // Shared by documentSync and documentLists, so that a deletion remembered through one is known
  // to the other.
  const docTombstones = new DocTombstones();
  const documentSync = createDocumentSync({ ...core, documents, tagSync, docTombstones, client });
  const documentLists = new DocumentLists({ ...core, documents, documentSync, docTombstones, client });

  const conferences = createConferenceRepository(openDb);
  const conferenceSync = createConferenceSync({ ...core, conferences, client });

  const dialogs = createDialogRepository(openDb);
  const messages = new MessageRepository(openDb);
  // Takes only syncLog and transaction of the core, so tellUser doesn't reach the dialogs through
  // here.
  const dialogSync = createDialogSync({ dialogs, messages, syncLog, transaction, client });

  return {
    syncLog,
    syncMap,
    inheritedLinks,
    tags,
    tagSync,
    articles,
    articleSync,
    documents,
    docTombstones,
    documentSync,
    documentLists,
    conferences,
    conferenceSync,
    dialogs,
    messages,
    dialogSync,
  };
}
