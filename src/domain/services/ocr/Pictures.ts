import { readFile } from "node:fs/promises";
import { BackgroundCalls } from "../../../platform/BackgroundCalls.ts";
import type { PictureProcess } from "./pictureProcess.ts";

const DECODE_LIMIT_MS = 30_000;

/** Makes of picture files what documents and screens need: null when a file gives no picture. */
export class Pictures {
  readonly #codec: BackgroundCalls<PictureProcess>;

  constructor({ nativeSwitches }: { nativeSwitches: () => Promise<string[]> }) {
    this.#codec = new BackgroundCalls(new URL("pictureProcess.ts", import.meta.url), { nativeSwitches });
  }

  /** An upright JPEG on which the frames of recognised lines fit. `extraDeg` turns it clockwise. */
  async normalizedImageForDocument(path: string, extraDeg = 0) {
    return nullWhenFailed(async () => {
      const file = await readFile(path);
      return this.#codec.call(DECODE_LIMIT_MS, "normalizedImageForDocument", file, extraDeg);
    });
  }

  /** A PNG of this width or, when the picture lies on its side, of this height. */
  async thumb(path: string, width: number) {
    return nullWhenFailed(async () => {
      const file = await readFile(path);
      return this.#codec.call(DECODE_LIMIT_MS, "pictureThumb", file, width);
    });
  }

  /** For a file that has given no picture: whether it ever had one that is whole. No when nobody can tell. */
  async isDamaged(path: string) {
    const answer = await nullWhenFailed(async () =>
      this.#codec.call(DECODE_LIMIT_MS, "isDamaged", await readFile(path)),
    );
    return answer ?? false;
  }
}

async function nullWhenFailed<Result>(make: () => Promise<Result>) {
  try {
    return await make();
  } catch {
    return null;
  }
}
