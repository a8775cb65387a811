import { isNotFound } from "../../utils/serviceErrors.ts";
import type { PageRequest } from "./readList.ts";

/**
 * Whether the server has a row no longer, given how a request about it has failed. Fails itself when nobody can tell:
 * a server that is being moved finds nothing at all, and then its list fails, too.
 */
export async function isGone(error: unknown, getPage: (request: PageRequest) => Promise<unknown>) {
  if (!isNotFound(error)) return false;
  await getPage({ page: 1, limit: 1 });
  return true;
}
