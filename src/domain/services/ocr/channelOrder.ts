import { crc32, deflateSync } from "node:zlib";

/** Where red, green and blue stand within the four bytes of a raw pixel. */
export type ChannelOrder = { rIdx: number; gIdx: number; bIdx: number };

/** A PNG of one red and one blue pixel: its raw pixels show in which order a codec stores colours. */
export function probePngBytes() {
  const header = Buffer.from([0, 0, 0, 2, 0, 0, 0, 1, 8, 2, 0, 0, 0]);
  const pixels = deflateSync(Buffer.from([0, 255, 0, 0, 0, 0, 255]));
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([
    signature,
    pngChunk("IHDR", header),
    pngChunk("IDAT", pixels),
    pngChunk("IEND", Buffer.alloc(0)),
  ]);
}

function pngChunk(type: string, data: Buffer) {
  const content = Buffer.concat([Buffer.from(type, "latin1"), data]);
  const chunk = Buffer.alloc(content.length + 8);
  chunk.writeUInt32BE(data.length, 0);
  content.copy(chunk, 4);
  chunk.writeUInt32BE(crc32(content), content.length + 4);
  return chunk;
}

/** The order that the raw pixels of the probe PNG show, or null when they don't. */
export function probeChannelOrder(bitmap: Uint8Array): ChannelOrder | null {
  if (bitmap.length < 8) return null;
  const red = [...bitmap.subarray(0, 4)];
  const blue = [...bitmap.subarray(4, 8)];
  const positions = [0, 1, 2, 3];
  const rIdx = positions.find((at) => red[at] === 255 && blue[at] === 0);
  const bIdx = positions.find((at) => red[at] === 0 && blue[at] === 255);
  // Alpha is full in both pixels, green in neither.
  const gIdx = positions.findLast(
    (at) => at !== rIdx && at !== bIdx && !(red[at] === 255 && blue[at] === 255),
  );
  if (rIdx === undefined || bIdx === undefined || gIdx === undefined) return null;
  return { rIdx, gIdx, bIdx };
}
