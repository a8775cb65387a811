/*
 * Builds the repositories and services for uploads and wires them to each other. Both repositories
 * work on the same `openDb`, and one upload repository is shared by the direct uploads, the queue
 * and the scan records, so that they all see the same rows. The folders are derived once from
 * `dataFolder` and handed on from there.
 */
import type { OpenDb } from "../../db/OpenDb.ts";
import { createDocumentUploadRepository } from "../../repositories/DocumentUploadRepository.ts";
import { createScanSessionRepository } from "../../repositories/ScanSessionRepository.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import type { PushSubscriptions } from "../push/PushSubscriptions.ts";
import type { DocumentSync } from "../sync/DocumentSync.ts";
import { DesktopUploadQueue, type UploadQueueEvent } from "./DesktopUploadQueue.ts";
import { DirectUploads } from "./DirectUploads.ts";
import { documentFoldersIn } from "./documentFolders.ts";
import { ScanRecords } from "./ScanRecords.ts";

type Needs = {
  openDb: OpenDb;
  client: SavrionClient;
  groupCredentials: GroupCredentialsStore;
  documentSync: DocumentSync;
  push: Pick<PushSubscriptions, "watchDocument">;
  dataFolder: string;
  onEvent: (event: UploadQueueEvent) => void;
};

/** What brings files to the groups' servers, and remembers where they came from. */
export function createUploadServices(needs: Needs) {
  const { openDb, client, groupCredentials, documentSync, push, dataFolder, onEvent } = needs;
  const documentFolders = documentFoldersIn(dataFolder);
  const uploads = createDocumentUploadRepository(openDb);
  const scanSessions = createScanSessionRepository(openDb);
  // Has to exist before the queue, which is given this very instance.
  const directUploads = new DirectUploads({ client, uploads, push });
  const uploadsQueue = new DesktopUploadQueue({
    client,
    uploads,
    directUploads,
    groupCredentials,
    documentSync,
    ownUploadsDir: documentFolders.ownUploadsDir,
    onEvent,
  });
  // Photos are written below `scanPagesDir` and removed only if they lie there; with another
  // folder here, those recorded earlier would stay on the disk.
  const scanRecords = new ScanRecords({ uploads, scanSessions, scanPagesDir: documentFolders.scanPagesDir });
  return { documentFolders, uploads, scanSessions, scanRecords, directUploads, uploadsQueue };
}
