import type { RowVersion } from "../../repositories/syncedRows.ts";
import { requireWindowGroup } from "../groups/WindowGroupContext.ts";

type Version = Pick<RowVersion, "id" | "updated_at">;

export type Refusals = ReturnType<typeof createRefusals>;

/**
 * What the server has refused since this process began, as long as nobody changes it. Once that has waited it goes out only
 * with a whole sync: every save would otherwise have to read the whole list for it.
 */
export function createRefusals() {
  const versions = new Set<string>();
  const keyOf = ({ id, updated_at }: Version) => `${requireWindowGroup()} ${id} ${updated_at}`;
  return {
    add: (row: Version) => void versions.add(keyOf(row)),
    has: (row: Version) => versions.has(keyOf(row)),
  };
}
