/*
 * Runs the real extractors through TextLayers on made PDFs, stored Office files and damaged copies
 * of them. All tests share one instance, and with it the reader process and its queue, so a read
 * that follows a broken file also shows that the reader has recovered. The expected texts fix what
 * each format gives, and whether an unreadable file gives nothing or an error.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test, vi } from "vitest";
import { makePdf } from "../../../../testing/makePdf.ts";
import { TextLayers } from "./TextLayers.ts";

// Loading a reader takes its time on a busy machine.
vi.setConfig({ testTimeout: 20_000 });

const textLayers = new TextLayers();
const fixture = (name: string) =>
  readFileSync(join(import.meta.dirname, "../../../../testing/fixtures/documents", name));

describe("PDF", () => {
  const page = (text: string) => [{ text, y: 700 }];

  test("gives the first pages with text and the author's title", async () => {
    // Two pages with text are wanted, so the fifth is left out, while the empty ones before them
    // don't count. The fourth has the Windows-1251 bytes of a Russian word read as Latin letters,
    // which the extractor has to turn back.
    const file = makePdf([[], [], page("three"), page("ÄÎÃÎÂÎÐ"), page("five")], { title: " Устав " });
    expect(await textLayers.read("extractPdfTextAndMeta", file)).toEqual({
      pages: [["three"], ["ДОГОВОР"]],
      metaTitle: "Устав",
    });
    expect(await textLayers.read("extractPdfTextPagesByPhysical", file)).toEqual([
      { pageNo: 3, lines: ["three"] },
      { pageNo: 4, lines: ["ДОГОВОР"] },
    ]);
  });

  // Six pages without text end the search, and no title is given then either. The zeros after the
  // last PDF take it past MAX_PDF_BYTES by just its own length.
  test.each([
    { case: "text from page 7 on", file: makePdf([...Array(6).fill([]), page("seven")], { title: "У" }) },
    { case: "an empty file", file: new Uint8Array() },
    {
      case: "a file over 32 MiB",
      file: Buffer.concat([makePdf([page("one")]), Buffer.alloc(32 * 1024 ** 2)]),
    },
  ])("without text: $case", async ({ file }) => {
    expect(await textLayers.read("extractPdfTextAndMeta", file)).toEqual({ pages: [], metaTitle: "" });
  });

  // Unlike a Word file that can't be read, which gives no lines, a broken PDF rejects.
  test("that is damaged fails with the reader's error", async () => {
    const cut = makePdf([page("one")]).subarray(0, 100);
    await expect(textLayers.read("extractPdfTextAndMeta", cut)).rejects.toThrow("Invalid");
  });
});

test("old Word and Excel files give their texts, files of other formats what Word would show", async () => {
  expect(await textLayers.read("extractDocLines", fixture("letter.doc"))).toEqual([
    "Общество с ограниченной ответственностью «Ромашка»",
    "ДОГОВОР ПОСТАВКИ",
    "Стороны договорились",
    "о поставке оборудования — 12 шт.",
    "Наименование Цена",
    "Насос 1 200,50",
    "После таблицы",
  ]);
  expect(await textLayers.read("extractXlsPages", fixture("estimate.xls"))).toEqual([
    ["Смета на ремонт", "Работа; Цена; Дата", "Покраска; 1200.5; 12.03.2024", "Итого; 2401"],
  ]);
  // With Ctrl+Shift+hyphen, Word writes one at which no line breaks.
  const withHyphen = Buffer.from(fixture("letter.doc"));
  // The offset counts bytes, two for each letter: 14 past the start of the word is the space after
  // it. Overwriting that one character keeps the file's length, so nothing else in it moves.
  const place = withHyphen.indexOf("ДОГОВОР", 0, "utf16le") + 2 * "ДОГОВОР".length;
  withHyphen.writeUInt16LE(0x1e, place);
  expect(await textLayers.read("extractDocLines", withHyphen)).toContain("ДОГОВОР-ПОСТАВКИ");

  // Written as latin1, each character becomes the byte of the same number, so \xc0\xea\xf2 reaches
  // the decoder as Windows-1251 text.
  const named = (text: string) => textLayers.read("extractDocLines", Buffer.from(text, "latin1"));
  expect(await named("{\\rtf1 \\'c0\\'ea\\'f2}")).toEqual(["Акт"]);
  expect(await named("<HTML><body><p>\xc0\xea\xf2</p>")).toEqual(["Акт"]);
  expect(await textLayers.read("extractDocLines", makePdf([]))).toEqual([]);
  expect(await textLayers.read("extractXlsPages", makePdf([]))).toEqual([]);
});

test("cut and changed files always get an answer, and soon", async () => {
  // The same changes in every run.
  let seed = 7;
  const random = (below: number) => {
    // The product stays far below 2 ** 53 and is therefore exact, and a seed other than 0 never
    // becomes 0 with this prime modulus.
    seed = (seed * 16_807) % 2_147_483_647;
    return seed % below;
  };
  const damage = (file: Buffer) => {
    // About one file in four is cut, perhaps to nothing. The loop then has to be skipped, as
    // random(0) would give NaN.
    const damaged = Buffer.from(file.subarray(0, random(4) === 0 ? random(file.length) : file.length));
    for (let count = 0; count < 8 && damaged.length > 0; count += 1)
      damaged[random(damaged.length)] = random(256);
    return damaged;
  };
  const times: number[] = [];
  for (let round = 0; round < 40; round += 1) {
    for (const [name, file] of [
      ["extractDocLines", fixture("letter.doc")],
      ["extractXlsPages", fixture("estimate.xls")],
      ["extractPdfTextAndMeta", makePdf([[{ text: "one", y: 700 }]])],
    ] as const) {
      const startedAt = performance.now();
      // Failing is a fair answer to a damaged file; only the time it takes counts.
      await textLayers.read(name, damage(file)).catch(() => {});
      times.push(performance.now() - startedAt);
    }
  }
  // A small file may take little more than READ_LIMIT_MS, 5000, which leaves nearly two seconds
  // for loading a reader.
  expect(Math.max(...times)).toBeLessThan(7000);
  expect(await textLayers.read("extractDocLines", fixture("letter.doc"))).toContain("ДОГОВОР ПОСТАВКИ");
});

test("a file that never lets its reader end fails, and the next one is read", async () => {
  // Each drawing shows the next one twice, and the last one has text.
  const draws = (next: number) => `/Resources<</XObject<</X ${next} 0 R>>>>`;
  const font = "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>";
  const drawing = (id: number) =>
    `${id} 0 obj<</Subtype/Form${draws(id + 1)}/Length 11>>stream\n/X Do /X Do\nendstream endobj`;
  // The page shows object 2 twice, that one object 3 twice, and so on: the text in object 61 would
  // be drawn 2 ** 60 times. The file is tiny, so only the time limit can end the reading.
  const endless = [
    "%PDF-1.4",
    ...Array.from({ length: 60 }, (_, index) => drawing(index + 1)),
    `61 0 obj<</Subtype/Form${font}/Length 23>>stream\nBT /F 9 Tf (text) Tj ET\nendstream endobj`,
    `62 0 obj<</Type/Page/MediaBox[0 0 99 99]/Contents 1 0 R${draws(2)}>>endobj`,
    "63 0 obj<</Type/Pages/Count 1/Kids[62 0 R]>>endobj",
    "64 0 obj<</Type/Catalog/Pages 63 0 R>>endobj trailer<</Root 64 0 R>>",
  ];
  const broken = textLayers.read("extractPdfTextAndMeta", Buffer.from(endless.join("\n")));
  // Asked for before the first has failed, so it waits in the queue and must survive the timeout.
  const whole = textLayers.read("extractDocLines", fixture("letter.doc"));

  await expect(broken).rejects.toThrow(expect.objectContaining({ name: "TimeoutError" }));
  expect(await whole).toContain("ДОГОВОР ПОСТАВКИ");
});
