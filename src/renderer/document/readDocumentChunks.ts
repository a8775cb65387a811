import { callDomain } from "../lib/desktopBridge.ts";
import type { ServerRecord } from "../lib/serverRecord.ts";

/** The pieces into which the server has cut a document for the assistant, by the document's server id. */
export async function readDocumentChunks(documentId: number): Promise<ServerRecord[]> {
  const answer: unknown = await callDomain("chat.getDocumentChunks", { documentId });
  const { chunks, items } = (answer ?? {}) as ServerRecord;
  return [answer, chunks, items].find(Array.isArray) ?? [];
}
