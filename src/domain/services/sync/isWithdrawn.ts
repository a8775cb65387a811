import type { SavrionClient } from "../client/SavrionClient.ts";

type Client = Pick<SavrionClient, "getProfile" | "signInCount">;

/**
 * Asks for a row and tells whether the server has it no longer for this user. Fails when something else is the matter, or
 * nobody can tell. An ended session may be refused each row: only the profile renews it.
 */
export async function isWithdrawn(
  client: Client,
  ask: () => Promise<unknown>,
  isGone: (error: unknown) => Promise<boolean>,
) {
  const signInCount = await client.signInCount();
  try {
    await ask();
    return false;
  } catch (error) {
    if (!(await isGone(error))) throw error;
    await client.getProfile();
    return (await client.signInCount()) === signInCount;
  }
}
