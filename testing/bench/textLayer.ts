import { readFileSync } from "node:fs";
import { join } from "node:path";
import { PDF } from "@libpdf/core";
import { extractPdfTextPagesByPhysical } from "../../src/domain/services/textLayer/pdfTextLayer.ts";
import { TextLayers } from "../../src/domain/services/textLayer/TextLayers.ts";
import type { Report } from "./run.ts";

const ROUNDS = 40;

/** What the first text of a long document costs beyond opening the document. */
export async function bench(report: Report) {
  const file = await longDocument();
  const opening: number[] = [];
  const firstText: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    opening.push(await timeOf(file, { physLimit: 0 }));
    firstText.push(await timeOf(file, { maxGroups: 1 }));
  }

  const textLayers = new TextLayers();
  const asked: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    const startedAt = performance.now();
    await textLayers.read("extractPdfTextPagesByPhysical", file, { maxGroups: 1 });
    asked.push(performance.now() - startedAt);
  }
  report("First text of a 200-page PDF, with the way to the reader's process", median(asked), "ms");
  report(
    "First text of a 200-page PDF against opening it",
    median(firstText) / median(opening),
    "times",
    1.5,
  );
}

async function timeOf(file: Uint8Array, options: { physLimit?: number; maxGroups?: number }) {
  const startedAt = performance.now();
  await extractPdfTextPagesByPhysical(file, options);
  return performance.now() - startedAt;
}

async function longDocument() {
  const document = PDF.create();
  const fontFile = join(import.meta.dirname, "../../resources/fonts/NotoSans-Regular.ttf");
  const font = document.embedFont(readFileSync(fontFile));
  for (let pageNo = 1; pageNo <= 200; pageNo += 1) {
    const page = document.addPage({ size: "a4" });
    for (let line = 0; line < 40; line += 1) {
      const text = `${pageNo}.${line} Поставщик обязуется передать оборудование в срок, указанный в договоре`;
      page.drawText(text, { x: 50, y: 780 - 18 * line, size: 11, font });
    }
  }
  return document.save({ subsetFonts: true });
}

function median(times: number[]) {
  return times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;
}
