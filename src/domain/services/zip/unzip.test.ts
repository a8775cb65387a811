/*
 * Feeds the reader intact, damaged and hostile archives. Most start from `small`, whose fixed
 * layout lets a test overwrite a single field by its offset and expect one particular error. The
 * last test unpacks to a real folder and compares that with reading the same archive into memory.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { extractZipToDir, parseCentralDirectory, readZipBuffer } from "./unzip.ts";
import { writeZipEntries } from "./writeZipEntries.ts";

const textOf = (data?: Uint8Array) => data && Buffer.from(data).toString();

/** An archive of one stored file "a.txt": its directory starts at 38, its end record at 89. */
const small = () => writeZipEntries([{ name: "a.txt", data: "abc" }]);
/**
 * Each call alters a fresh archive, so the cases can't affect one another.
 */
const changed = (change: (archive: Buffer) => void) => {
  const archive = small();
  change(archive);
  return archive;
};

test("an archive written as a stream is read by the sizes of its directory", () => {
  // Made by another program, which left the sizes in the local headers empty.
  const archive = Buffer.from(
    "UEsDBBQACAAIACZAn10AAAAAAAAAAAAAAAACAAAAYS8DAFBLBwgAAAAAAgAAAAAAAABQSwMEFAAICAgAJkCfXQAAAAAAAAAAAAAAAAgA" +
      "AABhL9CxLnR4dLvYeGH3hX0XNl3Yp3BxuDEBUEsHCN4nN2YRAAAA3AAAAFBLAQIUAxQACAAIACZAn10AAAAAAgAAAAAAAAACAAAAAAAA" +
      "AAAAEAD9QQAAAABhL1BLAQIUAxQACAgIACZAn13eJzdmEQAAANwAAAAIAAAAAAAAAAAAAACAATIAAABhL9CxLnR4dFBLBQYAAAAAAgAC" +
      "AGYAAAB5AAAAAAA=",
    "base64",
  );
  const files = readZipBuffer(archive);
  expect([...files.keys()]).toEqual(["a/б.txt"]);
  expect(textOf(files.get("a/б.txt"))).toBe("слово ".repeat(20));
});

// The offsets add a field's place to the start of its record. From the end record at 89: 99 is the
// total entry count (+10) and 105 the directory's offset (+16). From the directory entry at 38: 48
// is the method (+10), 62 the unpacked size (+24) and 80 the local header's offset (+42).
test.each([
  { fault: "no archive", archive: Buffer.from("PK\x05\x06"), error: "unzip: EOCD не найден (файл не zip?)" },
  {
    fault: "a directory that is not where the end record says",
    archive: changed((bytes) => bytes.writeUInt32LE(39, 105)),
    error: "unzip: битый central directory @39",
  },
  {
    fault: "a directory with fewer entries than announced",
    archive: changed((bytes) => bytes.writeUInt16LE(2, 99)),
    error: "unzip: битый central directory @89",
  },
  {
    fault: "a wrong place of the local header",
    archive: changed((bytes) => bytes.writeUInt32LE(1, 80)),
    error: "unzip: битый local header @1",
  },
  {
    fault: "an unknown method",
    archive: changed((bytes) => bytes.writeUInt16LE(12, 48)),
    error: "unzip: метод сжатия 12 не поддерживается",
  },
  {
    fault: "more than any memory should hold",
    archive: changed((bytes) => bytes.writeUInt32LE(0x7fffffff, 62)),
    error: "unzip: архив слишком большой",
  },
  {
    fault: "data that do not inflate",
    archive: changed((bytes) => bytes.writeUInt16LE(8, 48)),
    error: "unexpected end of file",
  },
])("$fault: $error", ({ archive, error }) => {
  expect(() => readZipBuffer(archive)).toThrow(error);
});

test("the longest comment may follow the end record, and not a byte more", () => {
  // 65,535 is the most that the 16-bit comment length of an end record can state, so the search
  // for that record may stop there.
  const withComment = (length: number) => Buffer.concat([small(), Buffer.alloc(length)]);
  expect(readZipBuffer(withComment(65_535)).size).toBe(1);
  expect(() => readZipBuffer(withComment(65_536))).toThrow("EOCD");
});

test("entries that share their bytes are refused before they fill the memory", () => {
  const zeros = writeZipEntries([{ name: "0", data: new Uint8Array(10_000_000) }]);
  // A directory entry takes 46 bytes plus its name, here 47, and the end record 22: together the
  // last 69 bytes.
  const header = zeros.subarray(-69, -22);
  const end = zeros.subarray(-22);
  // `subarray` shares memory with `zeros`; offset 10 holds the total entry count.
  end.writeUInt16LE(1000, 10);
  // A thousand entries point at the same data and would unpack to 10 GB.
  const bomb = Buffer.concat([zeros.subarray(0, -69), ...Array(1000).fill(header), end]);
  // Parsing alone must fail, before any entry is unpacked.
  expect(() => parseCentralDirectory(bomb)).toThrow("unzip: битый central directory");
});

test("unpacking stays inside the folder; of files with one name the last one remains", () => {
  const folder = mkdtempSync(join(tmpdir(), "korvan-unzip-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const files = [
    { name: "a/../../b.txt", data: "climbs" },
    { name: "/etc/x", data: "from the root" },
    { name: "docs\\c.txt", data: "first" },
    { name: "docs/c.txt", data: "second" },
    { name: "docs/", data: "" },
    { name: "..", data: "nothing" },
  ];
  const archivePath = join(folder, "archive.zip");
  writeFileSync(archivePath, writeZipEntries(files));

  // "out" lies one level down, so "a/../../b.txt" would land in the temporary folder if it did
  // climb.
  const written = extractZipToDir(archivePath, join(folder, "out"));

  // ".." and the leading slash are dropped rather than resolved, a backslash separates like a
  // slash, and "docs/" and ".." write nothing. The repeated path is listed once per write.
  expect(written).toEqual(["a/b.txt", "etc/x", "docs/c.txt", "docs/c.txt"]);
  expect(readFileSync(join(folder, "out/a/b.txt"), "utf8")).toBe("climbs");
  expect(readFileSync(join(folder, "out/docs/c.txt"), "utf8")).toBe("second");
  // In memory the first of two equal names wins, unlike on the disk.
  expect(textOf(readZipBuffer(writeZipEntries(files)).get("docs/c.txt"))).toBe("first");
});
