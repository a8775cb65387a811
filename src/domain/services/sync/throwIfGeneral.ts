import { isRefusal, ServerError } from "../../utils/serviceErrors.ts";
import { checkList } from "./checkList.ts";
import type { PageRequest } from "./readList.ts";

/** For a request about a single row: throws a failure that the other rows would meet, too. They go on without this one. */
export async function throwIfGeneral(error: unknown, getPage: (request: PageRequest) => Promise<unknown>) {
  // Whoever gives the list is not at fault in general.
  if (error instanceof ServerError) await checkList(getPage);
  else if (!isRefusal(error)) throw error;
}
