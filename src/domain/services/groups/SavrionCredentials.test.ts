import { expect, test } from "vitest";
import { createTestStores } from "../../../../testing/createTestStores.ts";

test("the interval of earlier versions reads as the present default, and saves keep each other", async () => {
  const { savrionCredentials, secureStore } = await createTestStores();
  const stored = { email: "anna@example.org", password: "secret", syncIntervalSec: 30, later: "kept" };
  await secureStore.setItemAsync("savrion_state_v1", JSON.stringify(stored));
  expect(await savrionCredentials.load()).toMatchObject({ syncIntervalSec: 900, group: "dunmara" });
  expect(await savrionCredentials.hasCredentials()).toBe(true);

  await Promise.all([
    savrionCredentials.save({ syncIntervalSec: 0 }),
    savrionCredentials.save({ lastSyncStatus: "ok" }),
  ]);
  const expected = { ...stored, syncIntervalSec: 0, lastSyncStatus: "ok" };
  expect(await savrionCredentials.load()).toMatchObject(expected);
});
