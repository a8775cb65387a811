import { isRefusal, OversizedAnswer, ServerError } from "../../utils/serviceErrors.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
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

/**
 * Asks for a row and tells whether the server has it no longer for this user. Fails when something else is the matter, or
 * nobody can tell. An ended session may be refused each row: only the profile renews it.
 */
export async function isWithdrawn(
  client: Pick<SavrionClient, "getProfile" | "signInCount">,
  ask: () => Promise<unknown>,
  isGoneBy: (error: unknown) => Promise<boolean>,
) {
  const signInCount = await client.signInCount();
  try {
    await ask();
    return false;
  } catch (error) {
    if (!(await isGoneBy(error))) throw error;
    await client.getProfile();
    return (await client.signInCount()) === signInCount;
  }
}

/** For a request about a single row: throws a failure that the other rows would meet, too. They go on without this one. */
export async function throwIfGeneral(error: unknown, getPage: GetPage) {
  // Whoever gives the list is not at fault in general.
  if (error instanceof ServerError) await checkList(getPage);
  else if (!isRefusal(error)) throw error;
}

/** Fails when the server's list does: then a request that has failed says nothing of its row. */
async function checkList(getPage: GetPage) {
  try {
    await getPage({ page: 1, limit: 1 });
  } catch (error) {
    // The first row has a long text, so there is a list.
    if (!(error instanceof OversizedAnswer)) throw error;
  }
}
