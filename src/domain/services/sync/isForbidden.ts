import { isRefusal } from "../../utils/serviceErrors.ts";
import { checkList } from "./checkList.ts";
import type { PageRequest } from "./readList.ts";

/**
 * Whether the user has no right to what he has asked for, given how the request has failed. Fails itself when nobody can
 * tell: a gateway refuses everything, and so the list, too.
 */
export async function isForbidden(error: unknown, getPage: (request: PageRequest) => Promise<unknown>) {
  if (!isRefusal(error) || error.status !== 403) return false;
  await checkList(getPage);
  return true;
}
