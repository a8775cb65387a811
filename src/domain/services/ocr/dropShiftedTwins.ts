import type { OcrLine } from "../../utils/ocrLine.ts";
import type { OcrModels } from "./ocrModels.ts";
import { recognizeLine } from "./recognizeLine.ts";
import { cropRgb, type DecodedImage } from "./rgbImage.ts";

/**
 * The detector sometimes finds one line twice, shifted sideways. Of two such readings the surer one stays;
 * it is read again across the span of both, so that neither end of the line is lost.
 */
export async function dropShiftedTwins(models: OcrModels, page: DecodedImage, lines: OcrLine[]) {
  const kept: (OcrLine | null)[] = [...lines];
  for (const [index, line] of kept.entries()) {
    if (!line) continue;
    // `line` stays the measure for all later lines; `current` is what it has grown to meanwhile.
    let current = line;
    for (let laterIndex = index + 1; laterIndex < kept.length; laterIndex++) {
      const later = kept[laterIndex];
      if (!later || !areTwins(line, later)) continue;
      if ((later.conf ?? 0) > (line.conf ?? 0)) {
        kept[index] = null;
        kept[laterIndex] = await readAcross(models, page, later, current);
        break;
      }
      kept[laterIndex] = null;
      current = await readAcross(models, page, current, later);
      kept[index] = current;
    }
  }
  return kept.filter((line) => line !== null);
}

function areTwins({ frame: a }: OcrLine, { frame: b }: OcrLine) {
  const commonHeight = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  const commonWidth = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  return commonHeight > 0.6 * Math.min(a.height, b.height) && commonWidth > 0.15 * Math.min(a.width, b.width);
}

/** The winner, or its line read anew over the whole span of both twins when that reads about as surely. */
async function readAcross(
  models: OcrModels,
  page: DecodedImage,
  winner: OcrLine,
  loser: OcrLine,
): Promise<OcrLine> {
  const x = Math.min(winner.frame.x, loser.frame.x);
  const right = Math.max(winner.frame.x + winner.frame.width, loser.frame.x + loser.frame.width);
  const frame = { ...winner.frame, x, width: right - x };
  const isTooSmall = frame.width < 8 || frame.height < 4;
  if (frame.width <= 1.02 * winner.frame.width || isTooSmall) return winner;

  const { text, conf } = await recognizeLine(models, cropRgb(page, frame));
  return text && conf >= 0.98 * (winner.conf ?? 0) ? { text, conf, frame } : winner;
}
