import type { ServerRow, SyncedRow } from "../domain/repositories/syncedRows.ts";
import type { ListPage, PageRequest } from "../domain/services/sync/readList.ts";

type Listed<FromServer> = {
  getPage: (request: PageRequest & { search: string }) => Promise<ListPage<FromServer>>;
  sync: { applyServerRow: (row: FromServer) => Promise<unknown>; pull: () => Promise<unknown> };
};

/**
 * Brings a row of which the service gives nothing but the list. As a rule a search for its name finds it there; the whole
 * list, which can be long, tells what has another name by now or is gone.
 */
export async function refreshListed<FromServer extends ServerRow>(
  { uuid }: SyncedRow,
  name: string,
  { getPage, sync }: Listed<FromServer>,
) {
  const { items } = await getPage({ search: name, page: 1, limit: 50 });
  const found = items.find((item) => item.uuid === uuid);
  await (found ? sync.applyServerRow(found) : sync.pull());
}
