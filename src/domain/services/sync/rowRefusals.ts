import { isRefusal } from "../../utils/serviceErrors.ts";
import { checkList } from "./checkList.ts";
import type { PageRequest } from "./readList.ts";

type GetPage = (request: PageRequest) => Promise<unknown>;

/**
 * Whether the server refuses a row, with one of the statuses, given how a request about it has failed. Fails itself when
 * nobody can tell: a server that is being moved finds nothing at all, a gateway forbids everything, and so the list, too.
 */
export async function isRefusedAlone(error: unknown, getPage: GetPage, statuses: number[]) {
  if (!isRefusal(error) || !statuses.includes(error.status ?? 0)) return false;
  await checkList(getPage);
  return true;
}

/** The same for a row that the server has no longer. */
export const isGone = (error: unknown, getPage: GetPage) => isRefusedAlone(error, getPage, [404]);

/** The same for what the user has no right to. */
export const isForbidden = (error: unknown, getPage: GetPage) => isRefusedAlone(error, getPage, [403]);
