import { isRefusal } from "../../utils/serviceErrors.ts";
import { checkList } from "./checkList.ts";
import type { PageRequest } from "./readList.ts";

/**
 * Whether the server has a row no longer, given how a request about it has failed. Fails itself when nobody can tell:
 * a server that is being moved finds nothing at all, and then its list fails, too.
 */
export async function isGone(
  error: unknown,
  getPage: (request: PageRequest) => Promise<unknown>,
  statuses = [404],
) {
  if (!isRefusal(error) || !statuses.includes(error.status ?? 0)) return false;
  await checkList(getPage);
  return true;
}
