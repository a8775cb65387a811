/*
 * Builds a ZIP archive in memory in one pass over the files. Each file adds its local header and
 * bytes to one list and its directory header to another, while a running offset tells where the
 * next local header will stand. The directory and the end record follow once all offsets are
 * known.
 */
import { crc32, deflateRawSync } from "node:zlib";
import { DIRECTORY_HEADER, END_RECORD, LOCAL_HEADER } from "./zipDirectory.ts";

const VERSION = 20;
const UTF8_NAME = 0x0800;
const MAX_ENTRIES = 0xffff;

/** An archive of these files in their order; one that does not shrink is stored as it is. */
export function writeZipEntries(files: { name: string; data: Uint8Array | string }[]) {
  if (files.length > MAX_ENTRIES) throw new RangeError(`A ZIP archive holds at most ${MAX_ENTRIES} files`);
  const changed = dosDateTime(new Date());
  const locals: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;

  for (const file of files) {
    const name = Buffer.from(file.name);
    const data = typeof file.data === "string" ? Buffer.from(file.data) : file.data;
    const deflated = deflateRawSync(data, { level: 6 });
    // Empty data deflates to two bytes, so it is stored with method 0.
    const isSmaller = deflated.length < data.length;
    const stored = isSmaller ? deflated : data;

    // The local header and the directory's header share these fields, in this order.
    const common = Buffer.alloc(26);
    common.writeUInt16LE(VERSION, 0);
    common.writeUInt16LE(UTF8_NAME, 2);
    common.writeUInt16LE(isSmaller ? 8 : 0, 4);
    common.writeUInt16LE(changed.time, 6);
    common.writeUInt16LE(changed.date, 8);
    // The checksum is of the unpacked data, whichever form is stored.
    common.writeUInt32LE(crc32(data), 10);
    common.writeUInt32LE(stored.length, 14);
    common.writeUInt32LE(data.length, 18);
    common.writeUInt16LE(name.length, 22);

    const placement = Buffer.alloc(14);
    placement.writeUInt32LE(offset, 10);
    // The offset must still be that of this file's own local header, so it grows only afterwards.
    // 4 + 2 + 26 + 14 bytes make the fixed 46 before the name, with the offset at 42, where the
    // reader looks.
    directory.push(DIRECTORY_HEADER, Buffer.from([VERSION, 0]), common, placement, name);

    const local: Uint8Array[] = [LOCAL_HEADER, common, name, stored];
    for (const part of local) offset += part.length;
    locals.push(...local);
  }

  const directorySize = directory.reduce((size, part) => size + part.length, 0);
  const end = Buffer.alloc(18);
  end.writeUInt16LE(files.length, 4);
  end.writeUInt16LE(files.length, 6);
  end.writeUInt32LE(directorySize, 8);
  // By now the offset is past the last file, which is where the directory begins.
  end.writeUInt32LE(offset, 12);
  return Buffer.concat([...locals, ...directory, END_RECORD, end]);
}

function dosDateTime(at: Date) {
  return {
    time: (at.getHours() << 11) | (at.getMinutes() << 5) | (at.getSeconds() >> 1),
    date: (((at.getFullYear() - 1980) & 127) << 9) | ((at.getMonth() + 1) << 5) | at.getDate(),
  };
}
