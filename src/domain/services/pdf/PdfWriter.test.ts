/*
 * Sends made-up PDFs, photos and fixtures through buildMergedPdf and writeTitle, then opens the
 * resulting bytes with PDF.js, which is not the library that wrote them. Page order, size,
 * rotation and text are compared through readPages; form values, properties and file length are
 * looked at directly. All tests share one writer, but none needs the result of another.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { PDF, PdfArray, PdfName, PdfNumber } from "@libpdf/core";
import { getDocument, OPS } from "pdfjs-dist/legacy/build/pdf.mjs";
import sharp from "sharp";
import { expect, test } from "vitest";
import { makePdf } from "../../../../testing/makePdf.ts";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { PdfWriter } from "./PdfWriter.ts";

const pdfWriter = new PdfWriter();

const fixture = (name: string) =>
  readFileSync(new URL(`../../../../testing/fixtures/pdf/${name}`, import.meta.url));

const photo = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: "white" } })
    .jpeg()
    .toBuffer();

/**
 * Answers what PDF.js finds on each page, in the PDF's own units, counted from the bottom left and
 * not turned by the page's rotation. Items without a string and those of mere white space are left
 * out.
 */
async function readPages(pdf: Uint8Array) {
  const document = await getDocument({ data: pdf, verbosity: 0 }).promise;
  const pages = [];
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number);
    const { items } = await page.getTextContent();
    const texts = items.flatMap((item) => {
      if (!("str" in item) || !item.str.trim()) return [];
      // The matrix of upright text holds its height in the fourth place and its position in the
      // last two.
      const [, , , size, x, y] = item.transform;
      return [{ text: item.str, size, x, y, width: Math.round(item.width) }];
    });
    // `view` names two corners; the upper right one equals the size only because these pages begin
    // at (0, 0).
    pages.push({ size: page.view.slice(2), rotation: page.rotate, texts });
  }
  return pages;
}

test("photos become pages of their size, recognised lines text at their places", async () => {
  const frame = { x: 40, y: 100, width: 300, height: 40 };
  // The first line would get size 32 and is held at 28; its baseline is 600 - 100 - 40 = 460. The
  // second would get 2.4 and is raised to 4. The third has no width to stretch text to and is
  // skipped. The fourth loses the one character that the font can't write, yet still fills its 300
  // pixels.
  const ocrLines = [
    { text: "Договор № 7 «Ёлка»", frame, conf: 0.9 },
    { text: "мелко", frame: { ...frame, y: 597, height: 3 }, conf: 0.9 },
    { text: "без места", frame: { ...frame, width: 0 }, conf: 0.9 },
    { text: "без 漢знака", frame: { ...frame, y: 300, height: 100 }, conf: 0.9 },
  ];
  const pdf = await pdfWriter.buildMergedPdf({
    pages: [{ kind: "image", bytes: await photo(800, 600), ext: "JPG", rotation: 90, ocrLines }],
  });

  expect(await readPages(pdf)).toEqual([
    {
      size: [800, 600],
      rotation: 90,
      texts: [
        { text: "Договор № 7 «Ёлка»", size: 28, x: 40, y: 460, width: 300 },
        { text: "мелко", size: 4, x: 40, y: 0, width: 300 },
        { text: "без знака", size: 28, x: 40, y: 200, width: 300 },
      ],
    },
  ]);
});

test("pages of other PDFs keep their order and turn on from where they were", async () => {
  const three = makePdf([1, 2, 3].map((number) => [{ text: `page ${number}`, y: 700 }]));
  const turned = await pdfWriter.buildMergedPdf({ pages: [{ kind: "pdf", bytes: three, rotation: 270 }] });
  // Page 9 of three becomes the last one, and a missing number means the first. 270 + 90 degrees
  // is a full turn, hence 0. Both pages of `three` are copied together, so page 2 has to move back
  // behind the two other sources.
  const pdf = await pdfWriter.buildMergedPdf({
    pages: [
      { kind: "pdf", bytes: three, pageNumber: 9 },
      { kind: "pdf", bytes: turned, rotation: 90 },
      { kind: "pdf", bytes: fixture("ownerPassword.pdf") },
      { kind: "pdf", bytes: three, pageNumber: 2, rotation: 180 },
    ],
  });

  const pages = await readPages(pdf);
  expect(pages.map(({ rotation, texts }) => [texts[0]?.text, rotation])).toEqual([
    ["page 3", 0],
    ["page 1", 0],
    ["Protected page", 0],
    ["page 2", 180],
  ]);
});

test.each([
  { file: "twoGenerations.pdf", text: "new text" },
  { file: "endstreamInText.pdf", text: "after" },
])("no text is lost: $file", async ({ file, text }) => {
  const merged = await pdfWriter.buildMergedPdf({ pages: [{ kind: "pdf", bytes: fixture(file) }] });
  const titled = await pdfWriter.writeTitle(fixture(file), "Акт");

  for (const pdf of [merged, titled]) {
    const [page] = await readPages(pdf);
    // Only the last text of the first page is compared, after merging as well as after a change of
    // title.
    expect(page?.texts.at(-1)?.text).toBe(text);
  }
});

test("what was filled into a form is drawn when the form leaves that to the reader", async () => {
  const pages = [{ kind: "pdf" as const, bytes: fixture("undrawnForm.pdf") }];
  const merged = await getDocument({ data: await pdfWriter.buildMergedPdf({ pages }), verbosity: 0 }).promise;

  // Fields are drawn as annotations, which the operator list includes and getTextContent, used by
  // readPages, does not.
  const { fnArray, argsArray } = await (await merged.getPage(1)).getOperatorList();
  const drawn = argsArray
    .filter((_, index) => fnArray[index] === OPS.showText)
    .map(([glyphs]: { unicode: string }[][]) => glyphs?.map(({ unicode }) => unicode).join(""));
  expect(drawn).toEqual(["Иванов", "первая", "вторая", "Минск"]);
});

test("a source file is read once, and what its pages share is written once", async () => {
  const source = PDF.create();
  // Noise keeps the JPEG large. A plain white one would shrink so far that twenty copies would
  // hardly show in the file's length.
  const noise = { type: "gaussian" as const, mean: 128, sigma: 40 };
  const stamp = source.embedJpeg(
    await sharp({ create: { width: 300, height: 300, channels: 3, background: "white", noise } })
      .jpeg()
      .toBuffer(),
  );
  for (let count = 0; count < 20; count++) source.addPage().drawImage(stamp);
  const bytes = await source.save();
  const path = join(temporaryFolder(), "source.pdf");
  writeFileSync(path, bytes);

  const pages = Array.from({ length: 20 }, (_, index) => ({
    kind: "pdf" as const,
    path,
    pageNumber: index + 1,
  }));
  // Pages are grouped by their bytes object, so reading the file anew for each page would also
  // copy the picture twenty times and go far beyond this limit.
  expect((await pdfWriter.buildMergedPdf({ pages })).length).toBeLessThan(1.5 * bytes.length);
});

const text = Buffer.from("no document");
// Each list fails at another point: before any work, at the format, at unpacking the picture, at
// opening the PDF, or at the time limit. The last file has about 689,000 bytes, which allows it
// some 2.2 seconds; each of its objects opens a string that nothing closes.
test.each([
  { list: "without pages", pages: [], error: "Merge: нет страниц" },
  {
    list: "with a GIF",
    pages: [{ kind: "image" as const, bytes: text, ext: "gif" }],
    error: "Merge: неподдерживаемая страница (image gif)",
  },
  {
    list: "with a renamed picture",
    pages: [{ kind: "image" as const, bytes: text, ext: "png" }],
    error: "Merge: изображение повреждено или это не png",
  },
  {
    list: "with a PDF that needs a password",
    pages: [{ kind: "pdf" as const, bytes: fixture("userPassword.pdf") }],
    error: "файл защищён паролем",
  },
  {
    list: "with a renamed PDF",
    pages: [{ kind: "pdf" as const, bytes: text }],
    error: "файл повреждён или это не PDF",
  },
  {
    list: "with a PDF on which the reader would search for hours",
    pages: [
      {
        kind: "pdf" as const,
        bytes: Buffer.from(
          `%PDF-1.7\n${Array.from({ length: 50_000 }, (_, id) => `${id} 0 obj (\n`).join("")}`,
        ),
      },
    ],
    error: "файл повреждён",
  },
])("a list $list fails as a whole", async ({ pages, error }) => {
  // An Error asks for the whole message, where a string would accept a part. That matters here, as
  // the message for a timeout is also the beginning of the one for a file that is no PDF.
  await expect(pdfWriter.buildMergedPdf({ pages })).rejects.toThrow(new Error(error));
});

test("a new title leaves the rest of the file's properties alone", async () => {
  const source = PDF.create();
  source.addPage();
  source.setAuthor("Канцелярия");
  source.setProducer("Сканер");

  const titled = await pdfWriter.writeTitle(await source.save(), "Акт: приёмка/сдача");

  const { info } = await (await getDocument({ data: titled, verbosity: 0 }).promise).getMetadata();
  expect(info).toMatchObject({ Title: "Акт: приёмка/сдача", Author: "Канцелярия", Producer: "Сканер" });
  const named = await pdfWriter.writeTitle(fixture("twoGenerations.pdf"), "Акт");
  const told = await (await getDocument({ data: named, verbosity: 0 }).promise).getMetadata();
  expect(told.info).toMatchObject({ Title: "Акт" });
  // writeTitle adds an empty Info to a file that has none, which keeps the library from filling in
  // an author.
  expect(told.info).not.toHaveProperty("Author");

  // This file opens with the empty password, so it can be merged, but a new title is refused for
  // any encrypted file.
  await expect(pdfWriter.writeTitle(fixture("ownerPassword.pdf"), "Акт")).rejects.toThrow("файл защищён");

  // The numbers don't matter, because writeTitle only looks for the name /ByteRange in the raw
  // bytes. This has to come after the first title was written, since it changes the same `source`.
  const covered = PdfArray.of(...[0, 10, 20, 30].map((at) => PdfNumber.of(at)));
  source.getCatalog().set("Perms", source.createDict({ Type: PdfName.of("Sig"), ByteRange: covered }));
  await expect(pdfWriter.writeTitle(await source.save(), "Акт")).rejects.toThrow("файл подписан");
});
