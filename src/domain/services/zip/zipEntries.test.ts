/*
 * Checks how the lenient reader treats archives that are damaged or too large: it keeps what it
 * can list, answers null for what it can't read, and throws when unpacking passes its limit.
 */
import { expect, test } from "vitest";
import { writeZipEntries } from "./writeZipEntries.ts";
import { readZipEntries, readZipFile } from "./zipEntries.ts";

test("a damaged directory gives the entries before the damage", () => {
  const archive = writeZipEntries([
    { name: "a", data: "first" },
    { name: "a", data: "second" },
    { name: "b", data: "third" },
  ]);
  // Before the end record of 22 bytes stands the last directory header, 46 bytes and a name of
  // one, so this spoils the signature of "b" alone.
  archive.write("??", archive.length - 22 - 47);

  const entries = readZipEntries(archive);

  expect([...entries.keys()]).toEqual(["a"]);
  expect(Buffer.from(readZipFile(archive, entries, "a") ?? "").toString()).toBe("first");
  expect(readZipFile(archive, entries, "b")).toBeNull();
  expect(() => readZipEntries(Buffer.from("no archive, but longer than an end record"))).toThrow(
    "not a zip: EOCD not found",
  );
});

test("an entry that cannot be unpacked is absent, one that unpacks without end fails", () => {
  // One mebibyte more than the reader lets an entry unpack to.
  const archive = writeZipEntries([{ name: "zeros", data: new Uint8Array(65 * 1024 ** 2) }]);
  const entries = readZipEntries(archive);
  expect(() => readZipFile(archive, entries, "zeros")).toThrow();

  for (const wrong of [{ method: 12 }, { localOffset: 5 }, { localOffset: 0xffffffff }]) {
    const record = { method: 8, compSize: 10, size: 10, localOffset: 0, ...wrong };
    expect(readZipFile(archive, new Map([["zeros", record]]), "zeros")).toBeNull();
  }
});
