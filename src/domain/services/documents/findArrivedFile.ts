import { readFile, stat } from "node:fs/promises";
import type { SavrionClient } from "../client/SavrionClient.ts";

const MAX_COMPARED_BYTES = 100 * 1024 ** 2;

/** The document on the server that has this title and the very bytes of this file; null when there is none. */
export async function findArrivedFile(client: SavrionClient, path: string, title: string) {
  const { size } = await stat(path);
  if (size > MAX_COMPARED_BYTES) return null;
  const found = await findDocument(client, title, size);
  if (!found) return null;
  const { buffer } = await client.downloadDocumentBuffer(found.id);
  return buffer.equals(await readFile(path)) ? found : null;
}

export async function findDocument(client: SavrionClient, title: string, size: number | null) {
  const { items } = await client.listDocuments({ search: title });
  return items.find((document) => document.title === title && document.filesize === size);
}
