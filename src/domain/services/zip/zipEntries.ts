import { inflateRawSync } from "node:zlib";
import {
  findDirectory,
  readDirectoryHeader,
  storedBytes,
  toBuffer,
  type ZipEntryRecord,
} from "./zipDirectory.ts";

export type ZipEntries = Map<string, ZipEntryRecord>;

/** The text of a long book is far smaller; only a made-up file unpacks to more. */
const MAX_PART_SIZE = 64 * 1024 ** 2;

/** What an archive lists, by name; of a damaged directory the part before the damage. */
export function readZipEntries(bytes: Uint8Array): ZipEntries {
  const archive = toBuffer(bytes);
  const directory = findDirectory(archive);
  if (!directory) throw new Error("not a zip: EOCD not found");

  const entries: ZipEntries = new Map();
  let { offset } = directory;
  for (let index = 0; index < directory.count && offset + 46 <= archive.length; index += 1) {
    const header = readDirectoryHeader(archive, offset);
    if (!header) break;
    if (!entries.has(header.name)) entries.set(header.name, header.record);
    offset = header.nextOffset;
  }
  return entries;
}

/** The unpacked bytes of one entry; null when the archive has none of this name that can be read. */
export function readZipFile(bytes: Uint8Array, entries: ZipEntries, name: string): Uint8Array | null {
  const archive = toBuffer(bytes);
  const record = entries.get(name);
  if (!record || record.localOffset + 30 > archive.length) return null;
  const stored = storedBytes(archive, record);
  if (stored && record.method === 0) return stored;
  if (stored && record.method === 8) return inflateRawSync(stored, { maxOutputLength: MAX_PART_SIZE });
  return null;
}
