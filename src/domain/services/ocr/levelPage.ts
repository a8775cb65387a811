import type { Frame } from "../../utils/ocrLine.ts";
import type { DecodedImage } from "./rgbImage.ts";

/**
 * A slanting page with its columns shifted so that lines of this slope become level. `frameOnPage` takes a frame found
 * on the level page back to where its middle lies on the original one.
 */
export function levelPage({ rgb, width, height }: DecodedImage, slope: number) {
  const sinkAt = (x: number) => Math.round(slope * (x - width / 2));
  const margin = Math.abs(sinkAt(0));
  const sinks = Int32Array.from({ length: width }, (_, x) => sinkAt(x) - margin);
  const level: DecodedImage = {
    rgb: new Uint8Array(width * (height + 2 * margin) * 3).fill(255),
    width,
    height: height + 2 * margin,
  };
  let to = 0;
  for (let levelY = 0; levelY < level.height; levelY++) {
    for (let x = 0; x < width; x++, to += 3) {
      const y = levelY + (sinks[x] ?? 0);
      if (y < 0 || y >= height) continue;
      const from = (y * width + x) * 3;
      level.rgb[to] = rgb[from] ?? 0;
      level.rgb[to + 1] = rgb[from + 1] ?? 0;
      level.rgb[to + 2] = rgb[from + 2] ?? 0;
    }
  }

  const frameOnPage = (frame: Frame): Frame => {
    const y = frame.y - margin + sinkAt(frame.x + frame.width / 2);
    const top = Math.min(Math.max(0, y), height - 1);
    return { ...frame, y: top, height: Math.min(frame.height, height - top) };
  };
  return { level, frameOnPage };
}
