/*
 * Runs `suggestOneFile` against files on disk and checks where the title comes from: the text, the
 * recognised lines of a photo or the file's name. A table of small files covers the text formats
 * and the fallbacks, while photos, a spreadsheet and a missing path have tests of their own. The
 * photo test builds a second instance, as it needs the models of the recogniser.
 */
import { copyFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import sharp from "sharp";
import { expect, test, vi } from "vitest";
import { drawPage } from "../../../../testing/drawPage.ts";
import { makePdf } from "../../../../testing/makePdf.ts";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { resourcesBase } from "../../../platform/resourcesBase.ts";
import { DesktopOcrService } from "../ocr/DesktopOcrService.ts";
import { TextLayers } from "../textLayer/TextLayers.ts";
import { FileTitles } from "./FileTitles.ts";

const fileTitles = new FileTitles({
  textLayers: new TextLayers(),
  desktopOcr: new DesktopOcrService({ modelsFolder: "" }),
});

/**
 * Shifts the letters from А to я to their bytes in that code page: А is 0x410, less 0x350 gives
 * 0xC0, and я ends at 0xFF. Ё lies outside this range, so the texts given here must do without it.
 */
const windows1251 = (text: string) =>
  Buffer.from(
    [...text].map((char) => (/[А-я]/.test(char) ? char.charCodeAt(0) - 0x350 : char.charCodeAt(0))),
  );

const fixture = (name: string) =>
  fileURLToPath(new URL(`../../../../testing/fixtures/documents/${name}`, import.meta.url));

const contract = makePdf([[{ text: "SUPPLY CONTRACT No 7", y: 700 }], [{ text: "Second page", y: 700 }]]);
const scan = makePdf([[]]);

// In the long row the 4096 bytes that are read hold x, 2047 two-byte letters and half of another,
// and the cut must not spoil the title. The date gives no title, yet as text was found the name
// `scan` is kept, whereas `IMG_2031.heic` gives neither and ends up empty.
test.each([
  {
    name: "scan_001.txt",
    bytes: windows1251("Приказ об отпусках\r\n\r\nс июля"),
    title: "Приказ об отпусках",
  },
  { name: "scan.txt", bytes: `x${"Ы".repeat(4096)}`, title: `x${"Ы".repeat(98)}…` },
  { name: "scan.txt", bytes: "12.03.2026", title: "scan" },
  { name: "План.md", bytes: "# Заказ библиотеки\n\nСроки", title: "Заказ библиотеки" },
  { name: "doc1.pdf", bytes: contract, title: "SUPPLY CONTRACT No 7" },
  { name: "IMG_2031.pdf", bytes: scan, title: "" },
  { name: "Акт_сверки__март.pdf", bytes: scan, title: "Акт сверки март" },
  { name: "page.html", bytes: "<title>Регламент приёмки</title>", title: "Регламент приёмки" },
  {
    name: "письмо.rtf",
    bytes: "{\\rtf1\\ansi REPORT ON THE WORK DONE\\par}",
    title: "REPORT ON THE WORK DONE",
  },
  { name: "IMG_2031.heic", bytes: "…", title: "" },
  { name: "План_работ.heic", bytes: "…", title: "План работ" },
  { name: "План.txt", bytes: "", title: "План" },
  { name: ".pdf", bytes: "no PDF", title: ".pdf" },
])("$name is called «$title»", async ({ name, bytes, title }) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // The format is told by `name`, as this path has no extension.
  const path = join(temporaryFolder(), "file");
  writeFileSync(path, bytes);
  expect(await fileTitles.suggestOneFile({ path, name })).toMatchObject({ path, name, title });
});

test("a photo that lies on its side or head keeps the name of its file, and can be read all the same", async () => {
  const folder = temporaryFolder();
  const desktopOcr = new DesktopOcrService({ modelsFolder: join(resourcesBase(), "models", "ppocr") });
  const photoTitles = new FileTitles({ textLayers: new TextLayers(), desktopOcr });
  // Many of these signs look like others on their heads.
  const page = drawPage(["СЧЁТ НА ОПЛАТУ № 71", "ООО «НОСОХОН»", "ИТОГО 8 906,00"]);
  const upright = await page.png().toBuffer();
  const proposeTurned = async (degrees: number) => {
    const path = join(folder, `Акт_${degrees}.png`);
    await sharp(upright).rotate(degrees).toFile(path);
    return photoTitles.suggestOneFile({ path });
  };
  expect((await proposeTurned(0)).title).toContain("СЧЁТ НА ОПЛАТУ № 71");
  // A null title falls back to the name, so `Акт_90.png` becomes `Акт 90`.
  expect((await proposeTurned(90)).title).toBe("Акт 90");
  expect((await proposeTurned(270)).title).toBe("Акт 270");
  const onItsHead = await proposeTurned(180);
  expect(onItsHead.title).toBe("Акт 180");
  // The lines are still handed over as a single page, though no title was made of them.
  expect(onItsHead.textPages).toHaveLength(1);
});

test("a table is called by its first row, and its first lines are told", async () => {
  const path = join(temporaryFolder(), "scan.xls");
  copyFileSync(fixture("estimate.xls"), path);
  const { title, textPages } = await fileTitles.suggestOneFile({ path });
  expect(title).toBe(textPages?.[0]?.[0]);
  // The name `scan` has no Cyrillic letters, so a match proves that the title came from the sheet.
  expect(title).toMatch(/[а-я]{3}/i);
});

test("a missing file keeps its name", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  expect(await fileTitles.suggestOneFile({ path: "/нет/Отчёт_за_год.docx" })).toEqual({
    path: "/нет/Отчёт_за_год.docx",
    name: "Отчёт_за_год.docx",
    title: "Отчёт за год",
  });
  expect(warn).toHaveBeenCalledOnce();
});
