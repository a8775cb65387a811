import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";

export type Told = Pick<DocumentRow, "uuid" | "updated_at" | "graph_indexed" | "graph_indexed_at">;

/** What the rows said, by uuid, when the server was asked to read their documents anew. */
const toldBefore = new Map<string | null, Told>();

export const beginReadingAnew = (row: Told) => void toldBefore.set(row.uuid, row);
export const endReadingAnew = ({ uuid }: Told) => void toldBefore.delete(uuid);

/** Until the server has done that, the row goes on telling how the last time has ended. */
export function isReadAnew(row: Told | null | undefined) {
  const before = row && toldBefore.get(row.uuid);
  if (!before) return false;
  // An index that is only gone isn't the new one.
  const isIndexed = Boolean(row.graph_indexed) && row.graph_indexed_at !== before.graph_indexed_at;
  return !isIndexed && row.updated_at === before.updated_at;
}
