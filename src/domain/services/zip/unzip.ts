import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { inflateRawSync } from "node:zlib";
import {
  findDirectory,
  readDirectoryHeader,
  storedBytes,
  toBuffer,
  type ZipEntryRecord,
} from "./zipDirectory.ts";

export type ZipEntry = ZipEntryRecord & { name: string };

/** A few kilobytes can unpack to any amount of zeros, so what an archive may fill is limited. */
const MAX_UNPACKED_SIZE = 1024 ** 3;

/** The files of an archive by name, in the order of its directory; the first of several with one name. */
export function readZipBuffer(archive: Uint8Array) {
  const files = new Map<string, Uint8Array>();
  for (const { name, read } of listZipFiles(archive)) if (!files.has(name)) files.set(name, read());
  return files;
}

/** The files of an archive in the order of its directory, not unpacked yet; several can have one name. */
export function listZipFiles(archive: Uint8Array, maxUnpackedSize = MAX_UNPACKED_SIZE) {
  const { entries, readEntry } = openArchive(archive, maxUnpackedSize);
  return entries
    .map((entry) => ({ name: fileName(entry), size: entry.size, read: () => readEntry(entry) }))
    .filter(({ name }) => name);
}

/** Unpacks an archive into a folder and answers the written paths, relative to the folder. */
export function extractZipToDir(archivePath: string, folder: string) {
  const { entries, readEntry } = openArchive(readFileSync(archivePath));
  const written: string[] = [];
  for (const entry of entries) {
    // A name that climbs out of the folder or starts at the root is put inside it.
    const segments = fileName(entry)
      .split("/")
      .filter((segment) => !["", ".", ".."].includes(segment));
    if (segments.length === 0) continue;
    const target = join(folder, ...segments);
    mkdirSync(dirname(target), { recursive: true });
    writeFileSync(target, readEntry(entry));
    written.push(segments.join("/"));
  }
  return written;
}

function openArchive(archive: Uint8Array, maxUnpackedSize = MAX_UNPACKED_SIZE) {
  const entries = parseCentralDirectory(archive);
  const announcedSize = entries.reduce((sum, { size }) => sum + size, 0);
  if (announcedSize > maxUnpackedSize) throw new Error("unzip: архив слишком большой");
  // What a directory announces need not be true.
  let room = maxUnpackedSize;
  const readEntry = (entry: ZipEntry) => {
    const data = entryData(archive, entry, room);
    room -= data.length;
    return data;
  };
  return { entries, readEntry };
}

export function parseCentralDirectory(bytes: Uint8Array) {
  const archive = toBuffer(bytes);
  const directory = findDirectory(archive);
  if (!directory) throw new Error("unzip: EOCD не найден (файл не zip?)");

  const entries: ZipEntry[] = [];
  let { offset } = directory;
  let listedSize = 0;
  for (let index = 0; index < directory.count; index += 1) {
    const header = readDirectoryHeader(archive, offset);
    if (header) listedSize += sizeWithin(archive, header.record);
    // Entries that share their bytes would let a small archive unpack to more than any memory holds.
    if (!header || listedSize > archive.length) throw new Error(`unzip: битый central directory @${offset}`);
    entries.push({ name: header.name, ...header.record });
    offset = header.nextOffset;
  }
  return entries;
}

/** The unpacked bytes of an entry; a stored one shares the archive's memory. */
export function entryData(bytes: Uint8Array, entry: ZipEntry, maxSize = MAX_UNPACKED_SIZE): Uint8Array {
  const stored = storedBytes(toBuffer(bytes), entry);
  if (!stored) throw new Error(`unzip: битый local header @${entry.localOffset}`);
  if (entry.method === 0) return stored;
  if (entry.method === 8) return inflateRawSync(stored, { maxOutputLength: Math.max(1, maxSize) });
  throw new Error(`unzip: метод сжатия ${entry.method} не поддерживается`);
}

function sizeWithin(archive: Buffer, { localOffset, compSize }: ZipEntryRecord) {
  return Math.max(0, Math.min(compSize, archive.length - localOffset));
}

/** The entry's name; the empty text for a folder. */
function fileName({ name }: ZipEntry) {
  return name.endsWith("/") ? "" : name;
}
