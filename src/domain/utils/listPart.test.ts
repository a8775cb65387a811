/*
 * Checks readPart on rows of a real test database, with selectByIds as the function that fetches
 * them.
 */
import { expect, test } from "vitest";
import { openTestGroupDb } from "../../../testing/openTestGroupDb.ts";
import { selectByIds } from "../db/selectByIds.ts";
import { readPart } from "./listPart.ts";

test("a part has its own rows only, in the order of the list", async () => {
  const db = await openTestGroupDb();
  // The expected items rely on the ids 1 to 4 being given in this order.
  for (const name of ["а", "б", "в", "г"]) {
    await db.runAsync("INSERT INTO tags (name, created_at, updated_at) VALUES (?, '', '')", [name]);
  }
  const getByIds = (ids: number[]) => selectByIds(db, { columns: "id, name", table: "tags" }, ids);
  const order = [3, 1, 4, 2];

  // Offset 1 and limit 2 cut the ids 1 and 4 out of 3, 1, 4, 2, while the total still counts all
  // four.
  expect(await readPart({ offset: 1, limit: 2 }, order, getByIds)).toEqual({
    offset: 1,
    items: [
      { id: 1, name: "а" },
      { id: 4, name: "г" },
    ],
    total: 4,
  });
  // A limit of 0 fetches no rows, yet the ids of the whole list come along.
  expect(await readPart({ offset: 0, limit: 0, withIds: true }, order, getByIds)).toMatchObject({
    items: [],
    ids: order,
  });
});
