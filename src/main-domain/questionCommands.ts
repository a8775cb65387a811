import { asTyped } from "../domain/utils/asTyped.ts";
import type { AnalyzedDocument } from "../domain/utils/chat.ts";
import { documentFormatOf } from "../domain/utils/documentFormat.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { isOfflineCooldown, noteOfflineFailure } from "./offlineCooldown.ts";
import { orEmpty } from "./orEmpty.ts";
import { documents, savrionClient, tags } from "./services.ts";

/** What a question can be about. */
export const QUESTION_COMMANDS = {
  "chat.suggestDocuments": orEmpty(chatSuggestDocuments),
  "chat.searchTags": orEmpty(chatSearchTags),
  "chat.resolveTags": orEmpty(chatResolveTags),
};

const MAX_DOCUMENTS = 40;
const PART_SIZE = 30;
/** Some of the newest documents may not have reached the server yet. */
const NEWEST_SIZE = 100;

/** Of those that the server knows: the newest without a query, with it those that match, here or there. */
export async function chatSuggestDocuments({ query = "" }: { query?: string }) {
  const text = asTyped(query);
  const [here, onServer] = await Promise.all([suggestFromHere(text), suggestFromServer(text)]);
  const found = new Map(here.map((document) => [document.id, document]));
  for (const { id, title, format } of onServer) {
    found.set(id, { id, title, format: format ?? found.get(id)?.format ?? null });
  }
  return [...found.values()].slice(0, MAX_DOCUMENTS);
}

async function suggestFromHere(text: string): Promise<AnalyzedDocument[]> {
  try {
    const rows = text
      ? await documents.search(text, { limit: PART_SIZE })
      : await documents.getByIds((await documents.getIds()).slice(0, NEWEST_SIZE));
    return rows
      .flatMap(({ server_id, ...row }) =>
        server_id === null
          ? []
          : {
              id: server_id,
              title: row.title || row.filename || unnamed(server_id),
              format: documentFormatOf(row),
            },
      )
      .slice(0, PART_SIZE);
  } catch (error) {
    console.warn("[main-domain] analyze-doc local search failed:", errorMessage(error));
    return [];
  }
}

async function suggestFromServer(search: string): Promise<AnalyzedDocument[]> {
  if (isOfflineCooldown()) return [];
  try {
    const { items } = await savrionClient.listDocuments({ page: 1, limit: PART_SIZE, search });
    return items.map((row) => ({
      id: row.id,
      title: row.title || unnamed(row.id),
      format: documentFormatOf(row),
    }));
  } catch (error) {
    // What is found here is enough to go on.
    noteOfflineFailure(error);
    return [];
  }
}

const unnamed = (serverId: number) => `Документ ${serverId}`;

/** By their local ids. */
export async function chatSearchTags({ query = "" }: { query?: string }) {
  try {
    return (await tags.search(query)).map(({ id, name }) => ({ id, name }));
  } catch (error) {
    console.warn("[main-domain] tag search failed:", errorMessage(error));
    return [];
  }
}

/** What the server calls these tags, and the names of those that it doesn't know yet. */
export async function chatResolveTags({ ids }: { ids?: number[] }) {
  const rows = await Promise.all((ids ?? []).map((id) => tags.getById(id)));
  const found = rows.filter((tag) => tag !== null);
  return {
    serverTagIds: found.map(({ server_id }) => server_id).filter((id) => id !== null),
    unsyncedNames: found.filter(({ server_id }) => server_id === null).map(({ name }) => name),
  };
}
