/*
 * Draws lines of text on a plain A4 sheet with sharp and hands back the pipeline before any
 * encoding, so the caller chooses the output format. Every length is derived from `dpi`, so the
 * layout keeps its proportions at other resolutions. The ready-made contract text is already
 * broken into lines, because nothing here wraps them.
 */
import { join } from "node:path";
import sharp from "sharp";
import { resourcesBase } from "../src/platform/resourcesBase.ts";

type Paper = { colour?: string; ink?: string; dpi?: number };

const FONT_FILE = join(resourcesBase(), "fonts", "NotoSans-Regular.ttf");

export const CONTRACT = [
  "ДОГОВОР ПОСТАВКИ № 15/2026",
  "г. Екатеринбург, 12 марта 2026 г.",
  "Общество с ограниченной ответственностью «Северный берег», именуемое",
  "в дальнейшем «Поставщик», в лице директора Кузнецова Петра Ильича,",
  "действующего на основании Устава, и акционерное общество «Речной порт»,",
  "именуемое в дальнейшем «Покупатель», заключили настоящий договор.",
  "1. Предмет договора",
  "1.1. Поставщик обязуется передать в собственность Покупателя оборудование,",
  "а Покупатель обязуется принять его и оплатить в порядке и сроки, которые",
  "установлены настоящим договором и приложениями к нему.",
  "1.2. Наименование, количество и цена товара указаны в спецификации.",
  "2. Цена и порядок расчётов",
  "2.1. Общая сумма договора составляет 1 254 300 рублей, включая НДС 20%.",
  "2.2. Покупатель перечисляет аванс 30% в течение 5 рабочих дней.",
  "2.3. Оставшаяся часть выплачивается после приёмки всего объёма работ.",
  "3. Ответственность сторон",
  "3.1. За просрочку оплаты начисляется пеня 0,1% от суммы долга в день.",
  "4. Реквизиты сторон",
  "ИНН 6671234567, КПП 667101001, БИК 046577674, р/с 40702810938030000123",
  "Телефон: +7 (343) 215-44-18, электронная почта: office@severbereg.ru",
];

/** An A4 page with these lines, as a scanner would give it. */
export function drawPage(lines: string[], { colour = "white", ink = "black", dpi = 150 }: Paper = {}) {
  // The lines are read as Pango markup, so a literal `&` or `<` must arrive escaped. `rgba` keeps
  // the colour of the ink and leaves the background transparent, so that the paper shows through.
  const text = {
    text: `<span foreground="${ink}">${lines.join("\n")}</span>`,
    font: "Noto Sans 11",
    fontfile: FONT_FILE,
    dpi,
    rgba: true,
    spacing: Math.round(dpi * 0.08),
  };
  // A4 in inches times dots per inch: 200 dpi gives 1654 by 2338 pixels.
  const width = Math.round(8.27 * dpi);
  const height = Math.round(11.69 * dpi);
  return sharp({ create: { width, height, channels: 3, background: colour } }).composite([
    { input: { text }, left: Math.round(dpi * 0.8), top: Math.round(dpi * 0.8) },
  ]);
}
