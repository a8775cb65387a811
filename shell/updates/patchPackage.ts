import { gunzipSync, gzipSync } from "node:zlib";

export type PatchManifest = {
  format: "korvan-filepatch";
  formatVersion: 1;
  platform: string;
  fromVersion: string;
  fromBuild: number;
  toVersion: string;
  toBuild: number;
  createdAt: string;
  files: PatchEntry[];
};

/** One changed file; `path` is relative to the installation's `resources`, with "/" between folders. */
export type PatchEntry = {
  path: string;
  action: "update" | "add" | "delete";
  /** Of the file that must be there; an added one has none. */
  oldSha256?: string;
  /** Of the content that the payload `files/` and `file` holds; a deleted one has none. */
  newSha256?: string;
  size?: number;
  file?: number;
};

export type ArchiveEntry = { name: string; data: Buffer };

const BLOCK = 512;
const MANIFEST = "manifest.json";
const CHECKSUM = { start: 148, end: 156 };

/** Payloads are named `files/` and the number that their entry of the manifest gives. */
export function createPatchPackage(manifest: PatchManifest, payload: ArchiveEntry[]) {
  const data = Buffer.from(JSON.stringify(manifest, null, 2));
  return gzipSync(tarPack([{ name: MANIFEST, data }, ...payload]), { level: 9 });
}

/** Tests the form of the package only: nothing that the manifest says has been checked yet. */
export function readPatchPackage(bytes: Buffer) {
  const entries = tarUnpack(gunzipSync(bytes));
  const found = entries.find(({ name }) => name === MANIFEST);
  if (!found) throw failure("нет manifest.json в пакете");
  const manifest = parseManifest(found.data);
  if (manifest?.format !== "korvan-filepatch" || manifest.formatVersion !== 1) {
    throw failure(`неизвестный формат ${manifest?.format} v${manifest?.formatVersion}`);
  }
  const payloads = entries.filter(({ name }) => name !== MANIFEST);
  return { manifest, payloads: new Map(payloads.map(({ name, data }) => [name, data])) };
}

export function tarPack(entries: ArchiveEntry[]) {
  const blocks = entries.flatMap(({ name, data }) => [
    tarHeader(name, data.length),
    data,
    Buffer.alloc(roundUp(data.length) - data.length),
  ]);
  return Buffer.concat([...blocks, Buffer.alloc(2 * BLOCK)]);
}

export function tarUnpack(archive: Buffer) {
  if (archive.length % BLOCK !== 0) throw failure("длина tar не кратна 512");
  const entries: ArchiveEntry[] = [];
  for (let offset = 0; offset < archive.length; ) {
    const header = archive.subarray(offset, offset + BLOCK);
    if (header.every((byte) => byte === 0)) break;
    if (readOctal(header.subarray(CHECKSUM.start, CHECKSUM.end)) !== checksum(header)) {
      throw failure(`чексумма tar-записи #${entries.length} не сходится`);
    }
    if (header.toString("latin1", 156, 157) !== "0") throw failure("только обычные файлы (typeflag 0)");
    const name = header.toString("utf8", 0, 100).split("\0", 1)[0] ?? "";
    const size = readOctal(header.subarray(124, 136));
    const start = offset + BLOCK;
    // Also refuses a size that is no number.
    if (!(start + size <= archive.length)) throw failure(`запись ${name} обрезана`);
    entries.push({ name, data: Buffer.from(archive.subarray(start, start + size)) });
    offset = start + roundUp(size);
  }
  return entries;
}

function tarHeader(name: string, size: number) {
  if (Buffer.byteLength(name) > 99) throw failure(`имя tar-записи длиннее 99 байт (${name})`);
  const header = Buffer.alloc(BLOCK);
  header.write(name, 0);
  header.write("0000644", 100);
  header.write("0000000", 108);
  header.write("0000000", 116);
  header.write(octal(size, 11), 124);
  header.write(octal(0, 11), 136);
  header.write("0", 156);
  header.write("ustar", 257);
  header.write("00", 263);
  header.write(`${octal(checksum(header), 6)}\0 `, CHECKSUM.start);
  return header;
}

/** The sum counts its own field as blanks. */
function checksum(header: Buffer) {
  let sum = 0;
  for (const [at, byte] of header.entries()) {
    sum += at >= CHECKSUM.start && at < CHECKSUM.end ? 0x20 : byte;
  }
  return sum;
}

const octal = (value: number, digits: number) => value.toString(8).padStart(digits, "0");

/** Not a number for anything but octal digits. */
const readOctal = (field: Buffer) => Number(`0o0${field.toString("latin1").split(/[\0 ]/, 1)[0]}`);

const roundUp = (size: number) => Math.ceil(size / BLOCK) * BLOCK;

function parseManifest(data: Buffer): Record<string, unknown> | null {
  try {
    return JSON.parse(data.toString("utf8"));
  } catch (error) {
    throw failure(`manifest.json не парсится: ${(error as Error).message}`);
  }
}

const failure = (reason: string) => new Error(`patch-format: ${reason}`);
