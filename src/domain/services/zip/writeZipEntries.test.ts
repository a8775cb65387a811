/*
 * Pins the ZIP writer down from both sides: byte for byte under a frozen clock, then through the
 * reader, and last at its limit on the number of files.
 */
import { expect, test, vi } from "vitest";
import { readZipBuffer } from "./unzip.ts";
import { writeZipEntries } from "./writeZipEntries.ts";

test("an archive has exactly the bytes that the format lays down", () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 8, 1, 13) });
  const archive = writeZipEntries([{ name: "я", data: "" }]).toString("hex");
  vi.useRealTimers();

  // The time 8:01:13 packs to 0x4026, as seconds are halved, and stands low byte first as 2640.
  const common = "14000008000026409f5d000000000000000000000000" + "02000000";
  expect(archive).toBe(
    `504b0304${common}d18f` +
      `504b01021400${common}${"0".repeat(28)}d18f` +
      "504b0506000000000100010030000000200000000000",
  );
});

test("what was written reads back with its names, order and bytes", () => {
  const noise = crypto.getRandomValues(new Uint8Array(2000));
  const files = [
    { name: "Отчёт/смета.txt", data: "да ".repeat(1000) },
    { name: "noise.bin", data: noise },
    { name: "пусто", data: "" },
  ];
  const archive = writeZipEntries(files);

  // The noise can't shrink and takes 2000 bytes, headers and names 338, so this holds only if the
  // 5000 bytes of text were deflated.
  expect(archive.length).toBeLessThan(2500);
  const read = [...readZipBuffer(archive)].map(([name, data]) => ({ name, data: Buffer.from(data) }));
  expect(read).toEqual(files.map(({ name, data }) => ({ name, data: Buffer.from(data) })));
});

test("more files than the format can count are refused", () => {
  const files = Array.from({ length: 65_536 }, (_, index) => ({ name: String(index), data: "" }));
  expect(() => writeZipEntries(files)).toThrow(RangeError);
});
