import { OversizedAnswer } from "../../utils/serviceErrors.ts";
import type { PageRequest } from "./readList.ts";

/** Fails when the server's list does: then a request that has failed says nothing of its row. */
export async function checkList(getPage: (request: PageRequest) => Promise<unknown>) {
  try {
    await getPage({ page: 1, limit: 1 });
  } catch (error) {
    // The first row has a long text, so there is a list.
    if (!(error instanceof OversizedAnswer)) throw error;
  }
}
