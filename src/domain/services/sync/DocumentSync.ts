import type { DocumentRepository } from "../../repositories/DocumentRepository.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import type { ServiceTag } from "../client/tags.ts";
import type { DocTombstones } from "./DocTombstones.ts";
import { entitySync, type SyncNeeds } from "./entitySync.ts";
import type { TagSync } from "./TagSync.ts";

type Needs = SyncNeeds & {
  documents: DocumentRepository;
  tagSync: Pick<TagSync, "applyServerRow">;
  docTombstones: DocTombstones;
  client: SavrionClient;
};

export type DocumentSync = ReturnType<typeof createDocumentSync>;

/** New documents reach the server as uploaded files, so none are created from here. */
export function createDocumentSync({ documents, tagSync, docTombstones, client, ...needs }: Needs) {
  const sync = entitySync(needs, {
    type: "document",
    logName: "DocumentSync",
    rows: documents,
    nameOf: ({ title }) => title,
    getPage: client.listDocuments,
    deleteOnServer: client.deleteDocument,
    updateOnServer: client.updateDocument,
    takeServerFields: documents.updateServerControlledFields,
    keepsForbidden: true,
    tombstones: {
      remember: ({ server_id, uuid }) => docTombstones.rememberDocTombstone({ serverId: server_id, uuid }),
      has: ({ id, uuid }) => docTombstones.isDocTombstoned({ serverId: id, uuid }),
    },
    tagLinks: { links: documents, addTags: client.addDocumentTags, removeTag: client.removeDocumentTag },
  });

  return { ...sync, applyServerDocumentTags };

  /**
   * Gives a document the tags that the server lists for it. The pull leaves them out: they would cost a request for each
   * document.
   */
  async function applyServerDocumentTags(localDocId: number | null, serverTags: ServiceTag[]) {
    return needs.transaction(async () => {
      // It may have been deleted while the server answered.
      if (localDocId === null || !(await documents.getById(localDocId))) return { applied: 0 };
      const tagIds: number[] = [];
      for (const serverTag of serverTags) {
        const tagId = await tagSync.applyServerRow(serverTag);
        if (tagId !== null) tagIds.push(tagId);
      }
      await documents.reconcileDocumentTags(localDocId, tagIds);
      return { applied: tagIds.length };
    });
  }
}
