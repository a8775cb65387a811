import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";

type Told = Pick<DocumentRow, "id" | "updated_at" | "graph_indexed" | "graph_indexed_at">;

/** What the rows said when the server was asked to read their documents anew. */
const toldBefore = new Map<string, Told>();

const keyOf = (group: string | null, id: number) => `${group} ${id}`;

export function beginReadingAnew(group: string | null, row: Told) {
  toldBefore.set(keyOf(group, row.id), row);
}

export function endReadingAnew(group: string | null, ids: number[]) {
  for (const id of ids) toldBefore.delete(keyOf(group, id));
}

/** Until the server has done that, the row goes on telling how the last time has ended. */
export function isReadAnew(group: string | null, row: Told | null | undefined) {
  const before = row && toldBefore.get(keyOf(group, row.id));
  if (!before) return false;
  // An index that is only gone isn't the new one.
  const isIndexed = Boolean(row.graph_indexed) && row.graph_indexed_at !== before.graph_indexed_at;
  return !isIndexed && row.updated_at === before.updated_at;
}
