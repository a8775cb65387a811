import type { Frame, OcrLine } from "../../utils/ocrLine.ts";
import { type DetectionBox, dbPostprocess, mergeDetRowBoxes } from "./detectionBoxes.ts";
import { dropShiftedTwins } from "./dropShiftedTwins.ts";
import { levelPage } from "./levelPage.ts";
import type { OcrModels } from "./ocrModels.ts";
import { recognizeLine } from "./recognizeLine.ts";
import { cropRgb, type DecodedImage, grayFromRgb, resizeRgbBilinear } from "./rgbImage.ts";
import { sharpnessFromGray } from "./sharpnessFromGray.ts";
import { splitBandTops } from "./splitBandTops.ts";

const DET_MAX_SIDE = 1600;
const SHARPNESS_SIDE = 512;
const MIN_LINE_SIDE = 4;
/** Pixels that a line sinks for each pixel to the right. Up to half a degree does no harm. */
const LEAST_SLOPE = 0.01;
/** What slants more is no page of lines that run from left to right. */
const GREATEST_SLOPE = 0.25;

/** What the detector found on a page: boxes in cells of its map, and the size of a cell in pixels. */
type DetectedText = { boxes: DetectionBox[]; slope: number; cellWidth: number; cellHeight: number };

/** Reads the lines of a page as the models see them, in reading order. */
export async function recognizeInternal(models: OcrModels, page: DecodedImage) {
  const sharpnessZones = measureSharpness(page);
  const found = await runDetection(models, page);
  const slope = (found.slope * found.cellHeight) / found.cellWidth;
  const isLevel = Math.abs(slope) < LEAST_SLOPE || Math.abs(slope) > GREATEST_SLOPE;
  if (isLevel) return { lines: await readLines(models, page, found), sharpnessZones };

  // Upright boxes around slanting lines would each hold parts of their neighbours.
  const { level, frameOnPage } = levelPage(page, slope);
  const lines = await readLines(models, level, await runDetection(models, level));
  return { lines: lines.map((line) => ({ ...line, frame: frameOnPage(line.frame) })), sharpnessZones };
}

async function readLines(models: OcrModels, page: DecodedImage, found: DetectedText) {
  const boxes = mergeDetRowBoxes(found.boxes);
  const heights = boxes.map((box) => box.bottom - box.top).sort((a, b) => a - b);
  const medianHeight = heights[Math.trunc(heights.length / 2)] ?? 0;
  const lines: OcrLine[] = [];
  for (const box of boxes) {
    const frame = toPixels(box, found, page);
    if (frame.width < MIN_LINE_SIDE || frame.height < MIN_LINE_SIDE) continue;
    const holdsSeveralLines = box.bottom - box.top > 1.7 * medianHeight;
    const bands = holdsSeveralLines
      ? splitBandTops(grayFromRgb(cropRgb(page, frame).rgb), frame.width, frame.height)
      : [{ top: 0, bottom: frame.height }];
    for (const { top, bottom } of bands) {
      const lineFrame = { ...frame, y: frame.y + top, height: bottom - top };
      const { text, conf } = await recognizeLine(models, cropRgb(page, lineFrame));
      if (text) lines.push({ text, conf, frame: lineFrame });
    }
  }
  return dropShiftedTwins(models, page, lines);
}

function measureSharpness({ rgb, width, height }: DecodedImage) {
  const scale = SHARPNESS_SIDE / Math.max(width, height);
  const smallWidth = Math.max(32, Math.trunc(width * scale));
  const smallHeight = Math.max(32, Math.trunc(height * scale));
  const small = resizeRgbBilinear(rgb, width, height, smallWidth, smallHeight);
  return sharpnessFromGray(grayFromRgb(small), smallWidth, smallHeight);
}

async function runDetection(models: OcrModels, { rgb, width, height }: DecodedImage): Promise<DetectedText> {
  // Small pictures are enlarged as well: the detector knows print of the size that it has on a whole page.
  const scale = DET_MAX_SIDE / Math.max(width, height);
  const toInputSide = (side: number) => Math.max(32, Math.ceil(Math.trunc(side * scale) / 32) * 32);
  const inputWidth = toInputSide(width);
  const inputHeight = toInputSide(height);
  const scaled = resizeRgbBilinear(rgb, width, height, inputWidth, inputHeight);
  const { data, dims } = await models.detect({ rgb: scaled, width: inputWidth, height: inputHeight });
  const map = { probabilities: data, width: dims[3] ?? inputWidth, height: dims[2] ?? inputHeight };
  return { ...dbPostprocess(map), cellWidth: width / map.width, cellHeight: height / map.height };
}

function toPixels(box: DetectionBox, { cellWidth, cellHeight }: DetectedText, page: DecodedImage): Frame {
  const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);
  const x = clamp(Math.trunc(box.left * cellWidth), 0, page.width - 1);
  const y = clamp(Math.trunc(box.top * cellHeight), 0, page.height - 1);
  const right = clamp(Math.trunc(box.right * cellWidth), x + 1, page.width);
  const bottom = clamp(Math.trunc(box.bottom * cellHeight), y + 1, page.height);
  return { x, y, width: right - x, height: bottom - y };
}
