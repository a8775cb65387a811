import { fileURLToPath } from "node:url";
import sharp from "sharp";

export type DrawnLine = { text: string; x: number; y: number; size: number };

type Paper = { width: number; height: number; colour?: string; ink?: string };

const FONT = fileURLToPath(new URL("../resources/fonts/NotoSans-Regular.ttf", import.meta.url));

/** A page as a scanner would give it; `size` is the height of the letters' em in pixels. */
export async function drawPage(
  lines: DrawnLine[],
  { width, height, colour = "white", ink = "black" }: Paper,
) {
  const layers = lines.map(async ({ text, x, y, size }) => {
    const pango = `<span foreground="${ink}">${text.replaceAll("&", "&amp;").replaceAll("<", "&lt;")}</span>`;
    // At 72 dpi a point is a pixel.
    const drawn = sharp({
      text: { text: pango, font: `Noto Sans ${size}`, fontfile: FONT, dpi: 72, rgba: true },
    });
    return { input: await drawn.png().toBuffer(), left: x, top: y };
  });
  return sharp({ create: { width, height, channels: 3, background: colour } }).composite(
    await Promise.all(layers),
  );
}
