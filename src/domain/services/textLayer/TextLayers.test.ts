import { readFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { makePdf } from "../../../../testing/makePdf.ts";
import { TextLayers } from "./TextLayers.ts";

const textLayers = new TextLayers();
const fixture = (name: string) =>
  readFileSync(join(import.meta.dirname, "../../../../testing/fixtures/documents", name));

describe("PDF", () => {
  const page = (text: string) => [{ text, y: 700 }];

  test("gives the first pages with text and the author's title", async () => {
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

  test("that is damaged fails with the reader's error", async () => {
    const cut = makePdf([page("one")]).subarray(0, 100);
    await expect(textLayers.read("extractPdfTextAndMeta", cut)).rejects.toThrow("Invalid");
  });
});

test("old Word and Excel files give their texts, files of another format under their names none", async () => {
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
    ["Смета на ремонт", "Работа; Цена; Дата", "Покраска; 1200.5; 2024-03-12", "Итого; 2401"],
  ]);
  expect(await textLayers.read("extractDocLines", makePdf([]))).toEqual([]);
  expect(await textLayers.read("extractXlsPages", makePdf([]))).toEqual([]);
});

test("a file that never lets its reader end fails, and the next one is read", async () => {
  const endless = fixture("letter.doc");
  const chainTable = 512 * (endless.readUInt32LE(76) + 1);
  for (let sector = 0; sector < 128; sector += 1) {
    endless.writeInt32LE((sector + 1) % 100, chainTable + 4 * sector);
  }
  const broken = textLayers.read("extractDocLines", endless);
  const whole = textLayers.read("extractDocLines", fixture("letter.doc"));

  await expect(broken).rejects.toThrow("The file keeps its reader from ending");
  expect(await whole).toContain("ДОГОВОР ПОСТАВКИ");
});
