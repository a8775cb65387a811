/*
 * Runs the settings service on stores from createTestStores and checks what comes back out of the
 * record. Changes go in through the setters, or raw text is put under the record's key to play an
 * earlier or damaged state. The result is then read through load, a getter or the mirror. The
 * cases cover changes made at once, odd values, unreadable records, replacement, migration of
 * update settings and choices kept per group.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createTestStores } from "../../../../testing/createTestStores.ts";

const KEY = "qel_preferences_v1";

beforeEach(() => {
  // Besides keeping the output quiet, the spy on warn lets a later test count the warnings.
  for (const level of ["log", "warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

test("changes made at the same time all reach the record and its copy", async () => {
  const { preferences, mirror } = await createTestStores();
  const self = (level: string, key: string, enabled: unknown) =>
    preferences.setConferenceSelfPushLevel({ level, key, enabled });
  // None of these waits for the one before, so each must start from the record that the previous
  // one left. Group "abc" gets false and then null, which removes it; "yes" is not true and is
  // stored as false; "window" is no known level and changes nothing.
  await Promise.all([
    preferences.save({ activeGroupId: "abc", theme: "dark" }),
    preferences.setAutoPlayTtsForDialog(1, true),
    preferences.setAutoPlayTtsForDialog(2, true),
    preferences.setAutoPlayTtsForDialog(1, false),
    self("group", "abc", false),
    self("group", "xyz", true),
    self("group", "abc", null),
    self("conference", "7", "yes"),
    self("window", "7", true),
  ]);

  const record = await preferences.load();
  expect(record).toMatchObject({
    activeGroupId: "abc",
    theme: "dark",
    autoPlayTtsByDialog: { 2: true },
    conferenceSelfPush: { app: false, groups: { xyz: true }, conferences: { 7: false } },
  });
  // toMatchObject would let a leftover "abc" pass, so the groups are compared exactly.
  expect(record.conferenceSelfPush.groups).toEqual({ xyz: true });
  // A change resolves without waiting for the copy in the mirror, hence the polling.
  await expect.poll(() => mirror.loadPreferences()).toEqual(record);
});

test("setters take what they get and store a sound value, or refuse it", async () => {
  const { preferences } = await createTestStores();
  await preferences.setPushCategory("Chat", 0);
  // Zero is no backup time and becomes null, while a version code of 0 in the next line is kept.
  await preferences.setLastBackupAt(0);
  await preferences.setLastSeenVersionCode(0);
  // Blanks are trimmed to an empty string in the record, which the getter then reads as null.
  await preferences.setUpdateHostOverride("  ");
  await expect(preferences.setPushCategory("chat", true)).rejects.toThrow("Неизвестная push-категория: chat");
  // "never" is an install mode, not a download mode. The refusal arrives as a rejected promise,
  // not as a throw at the call.
  await expect(preferences.setDownloadMode("never")).rejects.toThrow("Неизвестный downloadMode: never");

  expect(await preferences.load()).toMatchObject({
    pushCategoryChat: false,
    lastBackupAt: null,
    lastSeenVersionCode: 0,
    updateHostOverride: "",
    downloadMode: "notify",
  });
  expect(await preferences.getUpdateHostOverride()).toBeNull();
});

// A stored null overrides the default and unknown keys survive; only missing keys are filled in.
// Broken text gives the defaults.
test.each([
  { stored: '{"downloadMode":null,"x":1}', expected: { downloadMode: null, x: 1, installMode: "ask" } },
  { stored: "{broken", expected: { downloadMode: "notify" } },
])("the stored text $stored reads as $expected", async ({ stored, expected }) => {
  const { preferences, secureStore } = await createTestStores();
  await secureStore.setItemAsync(KEY, stored);
  const record = await preferences.load();
  expect(record).toMatchObject(expected);
  // The getter mends what load passes on: null is no known mode and reads as "notify".
  expect(await preferences.getDownloadMode()).toBe("notify");

  // The list came from the defaults, so without a fresh clone this push would show up in the next
  // load.
  record.pushSyncedGroups.push("of the caller only");
  expect((await preferences.load()).pushSyncedGroups).toEqual([]);
});

test("a record that cannot be decrypted reads as none, with one warning", async () => {
  const { preferences, secureStore } = await createTestStores();
  vi.spyOn(secureStore, "getItemAsync").mockRejectedValue(new Error("another user"));
  await preferences.load();
  expect((await preferences.load()).activeGroupId).toBeNull();
  expect(console.warn).toHaveBeenCalledOnce();
});

test("replacing the record drops what the new one lacks, and waits for the copy", async () => {
  const { preferences, mirror, db } = await createTestStores();
  await preferences.save({ theme: "dark", activeGroupId: "abc" });
  const record = await preferences.replaceAll({ textSize: "sm" });
  // The theme has no default, so it is absent altogether instead of falling back to a value.
  expect(record).not.toHaveProperty("theme");
  expect(record.activeGroupId).toBeNull();
  // No polling here: replaceAll waits for the copy before it resolves.
  expect(await mirror.loadPreferences()).toEqual(record);

  // Without its table the copy fails, yet the replacement must still succeed.
  await db.execAsync("DROP TABLE preferences_mirror");
  await preferences.replaceAll({ textSize: "lg" });
  expect((await preferences.load()).textSize).toBe("lg");
});

// A mode that is present wins, even as null, and a value that is not boolean is no old setting;
// both give null.
test.each([
  {
    stored: { autoDownloadUpdates: true, wifiOnlyDownloads: false },
    expected: { downloadMode: "auto", downloadNetworkPolicy: "wifi_and_mobile" },
  },
  { stored: { autoDownloadUpdates: false }, expected: { downloadMode: "notify" } },
  { stored: { autoDownloadUpdates: true, downloadMode: null }, expected: null },
  { stored: { autoDownloadUpdates: "yes" }, expected: null },
])("earlier update settings $stored become $expected", async ({ stored, expected }) => {
  const { preferences, secureStore } = await createTestStores();
  await secureStore.setItemAsync(KEY, JSON.stringify(stored));
  const migrated = await preferences.migrateUpdatePrefs();
  if (expected) {
    expect(migrated).toMatchObject(expected);
    expect(migrated).not.toHaveProperty("autoDownloadUpdates");
  } else expect(migrated).toBeNull();
  // A second run finds the modes written and the old keys gone, so it has nothing to do.
  expect(await preferences.migrateUpdatePrefs()).toBeNull();
});

test("conferences of two groups with the same number are chosen for apart", async () => {
  const { preferences } = await createTestStores();
  const choose = (group: string | null, enabled: boolean | null) =>
    preferences.setConferenceSelfPushLevel({ level: "conference", key: 7, group, enabled });
  const choices = async (group: string) =>
    (await preferences.getPushSnapshot(group)).conferenceSelfPush.conferences;

  // Stored under "7" without a group, as older versions did; the next choice goes under "sales|7"
  // and outranks it for sales alone.
  await choose(null, true);
  await choose("sales", false);
  expect(await choices("sales")).toEqual({ 7: false });
  expect(await choices("logistika")).toEqual({ 7: true });
  // Taking the choice back also deletes the plain "7"; otherwise its true would come back into
  // force for sales.
  await choose("sales", null);
  expect(await choices("sales")).toEqual({});
});
