/*
 * Builds patch packages and raw tar archives, reads them back, and expects damaged ones to be
 * refused with their own message. One small manifest and payload serve the round trip, the missing
 * manifest and the check of equal bytes. The damaged archives are made by changing a header and
 * then mending its checksum, since the checksum is tested first and would otherwise hide the fault
 * that is meant.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { gunzipSync, gzipSync } from "node:zlib";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import {
  createPatchPackage,
  type PatchManifest,
  readPatchPackage,
  tarPack,
  tarUnpack,
} from "./patchPackage.ts";

const manifest: PatchManifest = {
  format: "korvan-filepatch",
  formatVersion: 1,
  platform: "win32",
  fromVersion: "0.2.3",
  fromBuild: 133,
  toVersion: "0.2.3",
  toBuild: 134,
  createdAt: "2026-12-31",
  files: [],
};
const file = (name: string, size: number) => ({ name, data: Buffer.alloc(size, name) });
/** Sizes around a whole block, where the next header is easily missed. */
const payload = [file("files/0", 512), file("files/1", 0), file("files/2", 513), file("files/3", 1)];

test("a package holds its manifest and files, also for other programs", () => {
  const bytes = createPatchPackage(manifest, payload);
  const { manifest: read, payloads } = readPatchPackage(bytes);
  expect(read).toEqual(manifest);
  expect([...payloads]).toEqual(payload.map(({ name, data }) => [name, data]));

  const folder = temporaryFolder();
  writeFileSync(join(folder, "patch.tar.gz"), bytes);
  const listed = execFileSync("tar", ["-xvzf", "patch.tar.gz"], { cwd: folder, encoding: "utf8" });
  expect(listed.trim().split("\n")).toEqual(["manifest.json", ...payload.map(({ name }) => name)]);
  expect(readFileSync(join(folder, "files/2"))).toEqual(payload[2]?.data);
});

/** An archive of one file whose header was changed, with a right checksum unless that is what was changed. */
function withHeader(change: (header: Buffer) => void, { isSummed = true } = {}) {
  const archive = tarPack([file("files/0", 600)]);
  // `subarray` shares its memory with the archive, so what `change` writes here lands in the
  // archive itself.
  const header = archive.subarray(0, 512);
  change(header);
  if (isSummed) {
    // The sum counts its own field as eight blanks, so they must be written before the bytes are
    // added up.
    header.write(" ".repeat(8), 148);
    const sum = header.reduce((total, byte) => total + byte, 0);
    header.write(`${sum.toString(8).padStart(6, "0")}\0 `, 148);
  }
  return archive;
}

// The archive is 2560 bytes long: a header, 600 bytes padded to 1024, and two empty blocks. The
// sizes with a 9 or a minus sign read as NaN, and octal 77777777 is 16777215, far past the end.
test.each([
  { fault: "a byte too many", archive: Buffer.alloc(1025), message: "длина tar не кратна 512" },
  {
    fault: "a changed header",
    archive: withHeader((header) => header.write("x", 0), { isSummed: false }),
    message: "чексумма tar-записи #0 не сходится",
  },
  ...["5", "2", "x", "\0"].map((type) => ({
    fault: `an entry of type ${JSON.stringify(type)}`,
    archive: withHeader((header) => header.write(type, 156)),
    message: "только обычные файлы (typeflag 0)",
  })),
  ...["00000009999", "-0000001000", "00077777777"].map((size) => ({
    fault: `the size ${size}`,
    archive: withHeader((header) => header.write(size, 124)),
    message: "запись files/0 обрезана",
  })),
])("an archive with $fault is refused", ({ archive, message }) => {
  expect(() => tarUnpack(archive)).toThrow(`patch-format: ${message}`);
});

test("a name has room for 99 bytes", () => {
  // Six bytes for `files/`, 46 times two for "é" and one for the digit make 99, which leaves a
  // closing zero byte in the field of 100.
  const name = `files/${"é".repeat(46)}1`;
  expect(tarUnpack(tarPack([{ name, data: Buffer.of(1) }]))[0]?.name).toBe(name);
  expect(() => tarPack([{ name: `${name}2`, data: Buffer.of(1) }])).toThrow(
    `patch-format: имя tar-записи длиннее 99 байт (${name}2)`,
  );
});

// The text `null` is valid JSON and gets as far as the format check. A version "1" prints like the
// right one, but is a string and not the number.
test.each([
  { text: null, message: "нет manifest.json в пакете" },
  { text: "{", message: "manifest.json не парсится: " },
  { text: "null", message: "неизвестный формат undefined vundefined" },
  {
    text: JSON.stringify({ ...manifest, formatVersion: "1" }),
    message: "неизвестный формат korvan-filepatch v1",
  },
])("a package with the manifest $text is refused", ({ text, message }) => {
  const entries = text === null ? payload : [{ name: "manifest.json", data: Buffer.from(text) }];
  expect(() => readPatchPackage(gzipSync(tarPack(entries)))).toThrow(`patch-format: ${message}`);
});

test("equal contents give equal bytes", () => {
  const bytes = createPatchPackage(manifest, payload);
  // These four bytes of a gzip header hold a modification time, which would make equal packages
  // differ.
  expect(bytes.readUInt32LE(4)).toBe(0);
  expect(gunzipSync(bytes).length % 512).toBe(0);
});
