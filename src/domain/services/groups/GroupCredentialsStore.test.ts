/*
 * Runs the store against the real text in secure storage and the copy in the database, both handed
 * out by createTestStores. The tests change connections through the store, then look at the stored
 * text, at what later reads make of it, or at the mirror. Some write to storage directly, past the
 * store, to see how damaged or older texts are read. The store does not wait for the mirror after
 * single changes, so those checks poll; replaceAll does wait, and its result is compared at once.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createTestStores } from "../../../../testing/createTestStores.ts";
import { DEFAULT_BASE_URL } from "../../utils/settings.ts";

const KEY = "qel_group_credentials_v1";
const NOW = "2026-03-14T09:30:05.042Z";

beforeEach(() => {
  // Only Date stands still, so added_at can be compared exactly while real timers go on running.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(NOW) });
  for (const level of ["log", "warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  return () => vi.useRealTimers();
});

test("a connection is stored with its members in order, and changes only where it is told to", async () => {
  const { groupCredentials, secureStore } = await createTestStores();
  // A window hands back has_password with what it was shown; makeConnection picks the known
  // members, so it must not reach the stored text.
  const passedBack = { email: "anna@example.org", password: "secret", has_password: true };
  await groupCredentials.upsert("abc", passedBack);
  // 0 and an empty display name are values, not gaps: they pass the ?? defaults.
  await groupCredentials.upsert("abc", { user_id_on_server: 0, user_is_admin: 0, display_name: "" });
  // null overwrites the stored address and then falls to the default, an empty text; the password,
  // not mentioned, stays.
  await groupCredentials.upsert("abc", { email: null });

  // Comparing texts also fixes the order of the members, which an object comparison would not
  // notice.
  expect(await secureStore.getItemAsync(KEY)).toBe(
    JSON.stringify({
      groups: {
        abc: {
          short_name: "abc",
          display_name: "",
          base_url: DEFAULT_BASE_URL,
          email: "",
          password: "secret",
          user_id_on_server: 0,
          user_name: null,
          user_is_admin: 0,
          user_role: null,
          session_cookie: "",
          cookie_obtained_at: null,
          added_at: NOW,
          last_used_at: null,
        },
      },
    }),
  );
  await expect(groupCredentials.upsert("", {})).rejects.toThrow("short_name required");
});

test("changes made at the same time keep each other, and none brings a removed group back", async () => {
  const { groupCredentials, mirror } = await createTestStores();
  await groupCredentials.upsert("gone", {});
  // All six start before any has finished. Each reads and writes the whole text, so without the
  // queue the last writer would undo the others. The cookie and the touch for "gone" come after
  // its removal and must find nothing to change.
  await Promise.all([
    groupCredentials.upsert("b", { display_name: "Бета" }),
    groupCredentials.upsert("__proto__", { display_name: "альфа" }),
    groupCredentials.delete("gone"),
    groupCredentials.setSessionCookie("b", "session=1"),
    groupCredentials.setSessionCookie("gone", "session=2"),
    groupCredentials.touch("gone"),
  ]);

  const connections = await groupCredentials.listForDisplay();
  // By code units "Бета" would come before "альфа"; the collator ignores case. The name __proto__
  // survives because connections are kept in a Map and written as own members.
  expect(connections.map(({ short_name }) => short_name)).toEqual(["__proto__", "b"]);
  expect(connections[1]).toMatchObject({ session_cookie: "", password: "", has_password: false });
  // A lookup in a plain object would find the inherited constructor here.
  expect(await groupCredentials.get("constructor")).toBeNull();
  await expect.poll(() => mirror.getCredential("b")).toMatchObject({ session_cookie: "session=1" });
  await expect.poll(() => mirror.getCredential("gone")).toBeNull();
});

test("a backup's connections take the place of all others, in the database too", async () => {
  const { groupCredentials, mirror } = await createTestStores();
  await groupCredentials.upsert("old", {});
  // The key wins over a differing short_name, the empty key is skipped with a warning, and null
  // becomes a connection of defaults: two remain.
  const groups = { abc: { short_name: "other", password: "secret" }, "": {}, empty: null };
  expect(await groupCredentials.replaceAll({ groups })).toBe(2);
  const connections = await groupCredentials.list();
  expect(connections).toMatchObject([{ short_name: "abc", password: "secret" }, { short_name: "empty" }]);
  expect(await mirror.listCredentials()).toEqual(connections);

  expect(await groupCredentials.replaceAll({})).toBe(0);
  expect(await groupCredentials.list()).toEqual([]);
});

// The first fails to parse, the second parses to a number and is refused, the third is valid and
// simply holds no groups.
test.each(["{broken", "7", '{"groups":null}'])("the damaged text %j reads as no groups", async (stored) => {
  const { groupCredentials, secureStore } = await createTestStores();
  await secureStore.setItemAsync(KEY, stored);
  expect(await groupCredentials.list()).toEqual([]);
  await groupCredentials.upsert("abc", {});
  expect(await groupCredentials.has("abc")).toBe(true);
});

test("names without end are cut, also those that an earlier version has stored", async () => {
  const { groupCredentials, secureStore } = await createTestStores();
  const endless = "я".repeat(1_000_000);
  const group = { display_name: endless, user_name: endless, user_role: { name: endless } };
  const longest = endless.slice(0, 200);
  const cut = { display_name: longest, user_name: longest, user_role: { name: longest } };
  await groupCredentials.upsert("abc", group);
  // Three names of 200 characters make 600, which leaves ample room for the other members.
  expect(String(await secureStore.getItemAsync(KEY)).length).toBeLessThan(2000);
  expect(await groupCredentials.get("abc")).toMatchObject(cut);

  // Written past the store, so here the cut can only happen on reading, for the key as well.
  await secureStore.setItemAsync(
    KEY,
    JSON.stringify({ groups: { [endless]: { short_name: endless, ...group } } }),
  );
  expect(await groupCredentials.list()).toMatchObject([{ short_name: longest, ...cut }]);
});

test("what an earlier version has stored of a server's nonsense counts as missing", async () => {
  const { groupCredentials, secureStore } = await createTestStores();
  // An array has a length and can be sliced like a text, so cutting alone would not reject it.
  const nonsense = Array(300).fill({});
  const abc = { short_name: 7, display_name: nonsense, user_name: nonsense, user_role: { name: nonsense } };
  await secureStore.setItemAsync(KEY, JSON.stringify({ groups: { abc, old: { user_role: "Редактор" } } }));
  expect(await groupCredentials.list()).toMatchObject([
    { short_name: "abc", display_name: "abc", user_name: null, user_role: null },
    { short_name: "old", user_role: "Редактор" },
  ]);
});
