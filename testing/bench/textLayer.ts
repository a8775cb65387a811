/*
 * Compares how soon the first text of a 200-page PDF is there with the same for a single page. The
 * extraction first runs directly in this process, with long and short in turn, and then through
 * `TextLayers` for the long one only. A quotient near 1 means that the length hardly matters.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { PDF } from "@libpdf/core";
import { extractPdfTextPagesByPhysical } from "../../src/domain/services/textLayer/pdfTextLayer.ts";
import { TextLayers } from "../../src/domain/services/textLayer/TextLayers.ts";
import { durationOf, median } from "../durations.ts";
import type { Report } from "./run.ts";

const ROUNDS = 40;

/** What the length of a document adds to the time in which its first text is there. */
export async function bench(report: Report) {
  const long = await makeDocument(200);
  const short = await makeDocument(1);
  const times = { long: [] as number[], short: [] as number[] };
  for (let round = 0; round < ROUNDS; round += 1) {
    times.long.push(await durationOf(() => extractPdfTextPagesByPhysical(long, { maxGroups: 1 })));
    times.short.push(await durationOf(() => extractPdfTextPagesByPhysical(short, { maxGroups: 1 })));
  }

  const textLayers = new TextLayers();
  const asked: number[] = [];
  // All rounds share one `TextLayers`, so a cost that arises only in the first round hardly moves
  // the median of 40.
  for (let round = 0; round < ROUNDS; round += 1) {
    asked.push(
      await durationOf(() => textLayers.read("extractPdfTextPagesByPhysical", long, { maxGroups: 1 })),
    );
  }
  report("First text of a 200-page PDF, with the way to the reader's process", median(asked), "ms");
  report(
    "First text of a 200-page PDF against that of a single page",
    median(times.long) / median(times.short),
    "times",
    3,
  );
}

async function makeDocument(pages: number) {
  const document = PDF.create();
  const fontFile = join(import.meta.dirname, "../../resources/fonts/NotoSans-Regular.ttf");
  // The standard fonts of PDF have no Cyrillic letters, so a font has to be embedded.
  const font = document.embedFont(readFileSync(fontFile));
  for (let pageNo = 1; pageNo <= pages; pageNo += 1) {
    const page = document.addPage({ size: "a4" });
    const lines = Array.from(
      { length: 40 },
      (_, line) => `${pageNo}.${line} Поставщик обязуется передать оборудование в срок, указанный в договоре`,
    );
    // The lines go down from 780 in steps of 18, so the fortieth is at 780 − 39 × 18 = 78, still
    // on the page.
    page.drawText(lines.join("\n"), { x: 50, y: 780, size: 11, lineHeight: 18, font });
  }
  return document.save({ subsetFonts: true });
}
