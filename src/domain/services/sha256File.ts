import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";

/** The SHA-256 of a file in hexadecimal, read in pieces so that the windows go on answering. */
export async function sha256File(path: string, signal?: AbortSignal) {
  const hash = createHash("sha256");
  for await (const piece of createReadStream(path, { highWaterMark: 1024 * 1024, signal }))
    hash.update(piece);
  return hash.digest("hex");
}
