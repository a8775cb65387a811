/** What the central directory of a ZIP archive says of one entry. */
export type ZipEntryRecord = { method: number; compSize: number; size: number; localOffset: number };

export const END_RECORD = Buffer.from("PK\x05\x06", "latin1");
export const DIRECTORY_HEADER = Buffer.from("PK\x01\x02", "latin1");
export const LOCAL_HEADER = Buffer.from("PK\x03\x04", "latin1");

const END_RECORD_SIZE = 22;
const MAX_COMMENT_SIZE = 0xffff;

/** The same memory, with the methods that read numbers. */
export function toBuffer(bytes: Uint8Array) {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

/** Where the central directory starts and how many entries it lists; null when the bytes are no ZIP archive. */
export function findDirectory(archive: Buffer) {
  if (archive.length < END_RECORD_SIZE) return null;
  const tail = archive.subarray(Math.max(0, archive.length - END_RECORD_SIZE - MAX_COMMENT_SIZE));
  const position = tail.lastIndexOf(END_RECORD, tail.length - END_RECORD_SIZE);
  if (position < 0) return null;
  return { count: tail.readUInt16LE(position + 10), offset: tail.readUInt32LE(position + 16) };
}

/** The directory's entry at this offset and where the next one starts; null when no entry starts here. */
export function readDirectoryHeader(archive: Buffer, offset: number) {
  if (!startsWith(archive, offset, DIRECTORY_HEADER)) return null;
  const nameEnd = offset + 46 + archive.readUInt16LE(offset + 28);
  const record: ZipEntryRecord = {
    method: archive.readUInt16LE(offset + 10),
    compSize: archive.readUInt32LE(offset + 20),
    size: archive.readUInt32LE(offset + 24),
    localOffset: archive.readUInt32LE(offset + 42),
  };
  return {
    record,
    // Some programs for Windows write "word\document.xml".
    name: archive.toString("utf8", offset + 46, nameEnd).replaceAll("\\", "/"),
    nextOffset: nameEnd + archive.readUInt16LE(offset + 30) + archive.readUInt16LE(offset + 32),
  };
}

/** An entry's bytes as they are stored; null when its local header is not where the directory says. */
export function storedBytes(archive: Buffer, { localOffset, compSize }: ZipEntryRecord) {
  if (!startsWith(archive, localOffset, LOCAL_HEADER)) return null;
  const start =
    localOffset + 30 + archive.readUInt16LE(localOffset + 26) + archive.readUInt16LE(localOffset + 28);
  return archive.subarray(start, start + compSize);
}

function startsWith(archive: Buffer, offset: number, signature: Buffer) {
  return archive.subarray(offset, offset + signature.length).equals(signature);
}
