/*
 * Checks which mappings survive a contradicting one and a cleanup. Both tests write through
 * repositories that share one database, then read local ids 1 to 3, where null means no mapping.
 */
import { expect, test } from "vitest";
import { openTestGroupDb } from "../../../testing/openTestGroupDb.ts";
import { EntitySyncMapRepository } from "./EntitySyncMapRepository.ts";
import { createTagRepository } from "./TagRepository.ts";

async function createMap() {
  const db = await openTestGroupDb();
  const openDb = async () => db;
  const syncMap = new EntitySyncMapRepository(openDb);
  const serverIds = () => Promise.all([1, 2, 3].map((id) => syncMap.getServerId("tag", id)));
  return { syncMap, tags: createTagRepository(openDb), serverIds };
}

test("a new mapping takes the place of all that it contradicts", async () => {
  const { syncMap, serverIds } = await createMap();
  await syncMap.setMapping("tag", 1, 10, "a");
  await syncMap.setMapping("tag", 2, 20, "b");
  await syncMap.setMapping("article", 1, 30, "b");
  // Local id 1 stands in one row and uuid "b" in another; this write removes both, but not the
  // article's.
  await syncMap.setMapping("tag", 1, 21, "b");
  expect(await serverIds()).toEqual([21, null, null]);
  expect(await syncMap.getServerId("article", 1)).toBe(30);
});

test("only mappings without their row are cleared", async () => {
  const { syncMap, tags, serverIds } = await createMap();
  for (const name of ["а", "б"]) {
    const { id } = await tags.create({ name });
    await syncMap.setMapping("tag", id, id * 10, name);
  }
  await syncMap.setMapping("article", 1, 30, "a");
  await tags.hardDelete(1);
  // Only the given type is cleaned, so the article's mapping stays although no article was created
  // here.
  await syncMap.cleanupOrphans("tag");
  expect(await serverIds()).toEqual([null, 20, null]);
  expect(await syncMap.getServerId("article", 1)).toBe(30);
});
