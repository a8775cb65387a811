/*
 * Checks that the two switch commands compare what the caller saw with the server's present state
 * before they turn anything round.
 */
import { expect, test } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";

test("what somebody else has switched meanwhile is not switched back", async () => {
  const { dispatch, service } = await startCommands();
  const user = service.groups.get("sales")?.users.find(({ is_active, is_admin }) => is_active && !is_admin);
  if (!user) throw new Error("The sample groups have changed");
  // The first round switches both flags; the second sends the same old values, which no longer
  // match, so nothing turns back.
  for (const _ of ["here", "once more, from an old list"]) {
    await dispatch("users.toggleActive", { userId: user.id, isActive: true });
    await dispatch("users.toggleAdmin", { userId: user.id, isAdmin: false });
    expect(user).toMatchObject({ is_active: false, is_admin: true });
  }
});
