import type { OcrModels } from "./ocrModels.ts";
import { type DecodedImage, resizeRgbBilinear } from "./rgbImage.ts";

const REC_MAX_WIDTH = 2560;

/** The text of a picture that shows one line. `conf` is the mean probability of its characters. */
export async function recognizeLine(models: OcrModels, line: DecodedImage) {
  const height = models.lineHeight;
  const naturalWidth = Math.trunc((line.width * height) / line.height);
  const width = Math.ceil(Math.min(Math.max(8, naturalWidth), REC_MAX_WIDTH) / 8) * 8;
  const rgb = resizeRgbBilinear(line.rgb, line.width, line.height, width, height);
  const { data, dims } = await models.readLine({ rgb, width, height });
  return ctcDecode(data, dims[1] ?? 0, dims[2] ?? 0, models.characters);
}

/**
 * Turns the probabilities of `classes` classes at each of `steps` places into text. Class 0 means "nothing new",
 * the last class is a space, those between are the characters.
 */
export function ctcDecode(scores: Float32Array, steps: number, classes: number, characters: string[]) {
  let text = "";
  let emitted = 0;
  let scoreSum = 0;
  let previous = 0;
  for (let step = 0; step < steps; step++) {
    const start = step * classes;
    let best = 0;
    for (let index = 1; index < classes; index++) {
      if ((scores[start + index] ?? 0) > (scores[start + best] ?? 0)) best = index;
    }
    // A letter lasts for several steps; it stands twice only when a blank parts them.
    if (best !== 0 && best !== previous) {
      const isSpace = best > characters.length && best === classes - 1;
      text += isSpace ? " " : (characters[best - 1] ?? "");
      scoreSum += scores[start + best] ?? 0;
      emitted++;
    }
    previous = best;
  }
  return { text: text.trim().replace(/\s+/g, " "), conf: emitted > 0 ? scoreSum / emitted : 0 };
}
