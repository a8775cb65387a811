import { pluralRu } from "../../../src/domain/utils/pluralRu.ts";

type Forms = readonly [one: string, few: string, many: string];

const RUBLE: Forms = ["рубль", "рубля", "рублей"];
const KOPECK: Forms = ["копейка", "копейки", "копеек"];
const PERCENT: Forms = ["процент", "процента", "процентов"];
const THOUSAND: Forms = ["тысяча", "тысячи", "тысяч"];
const MILLION: Forms = ["миллион", "миллиона", "миллионов"];
const BILLION: Forms = ["миллиард", "миллиарда", "миллиардов"];

const SCALES = [
  [1e9, BILLION],
  [1e6, MILLION],
  [1e3, THOUSAND],
] as const;
const WHOLE: Forms = ["целая", "целых", "целых"];
const FRACTIONS = ["десят", "сот", "тысячн", "десятитысячн"].map(
  (stem): Forms => [`${stem}ая`, `${stem}ых`, `${stem}ых`],
);

const ABBREVIATIONS = new Map([
  ["₽", RUBLE],
  ["руб", RUBLE],
  ["%", PERCENT],
  ["тыс", THOUSAND],
  ["млн", MILLION],
  ["млрд", BILLION],
]);
/** With its full stop, unless a sentence ends there. */
const ABBREVIATION = /\s*(₽|%|(?<!\p{L})(?:руб|тыс|млн|млрд)(?!\p{L}))(?:\.(?=[,;)]|\s[а-яё₽(—–]))?/gu;

const COUNTED = [RUBLE, PERCENT, THOUSAND, MILLION, BILLION];
const BLANK = "[^\\S\\n]";
// What stands close to further figures is a date, a telephone number or the like.
const NUMBER = new RegExp(
  `(?<![\\p{L}\\d+]|\\d[.,]|\\d${BLANK})` +
    `(0|[1-9]\\d{0,2}(?:${BLANK}\\d{3})+|[1-9]\\d{0,8})(?:([.,])(\\d{1,${FRACTIONS.length}}))?` +
    `(?!\\d|[.,]\\d|${BLANK}\\d|-\\d\\d-)` +
    `(?:${BLANK}(${COUNTED.flat().join("|")})(?!\\p{L}))?`,
  "gu",
);

/**
 * Writes numbers as people say them. The engines read whole numbers below a thousand well, and these stay figures; a
 * million is «один тысяч» to them, and 0,15 «ноль и один пять десятых».
 */
export function spellNumbers(text: string) {
  return (
    text
      // A dash has a blank behind it, and a range a number before it.
      .replace(/(?<![^\s(«])(?:−\s?|(?<!\d\s)[-–])(?=\d)/g, "минус ")
      .replace(/\s*×\s*(?=\d)/g, " на ")
      .replace(/\s=\s/g, " равно ")
      .replace(ABBREVIATION, (_, sign: string) => ` ${ABBREVIATIONS.get(sign)?.[2]}`)
      .replace(NUMBER, spellNumber)
  );
}

function spellNumber(written: string, whole: string, point = "", decimals = "", noun = "") {
  // «Пункт 3.1»
  if (point === "." && !noun) return written;
  const amount = Number(whole.replace(/\s/g, ""));
  const counted = COUNTED.find((forms) => forms.includes(noun));
  const fraction = Number(decimals);
  if (fraction === 0) return counted ? count(amount, counted) : spellWhole(amount);
  if (counted === RUBLE && decimals.length <= 2) {
    return `${count(amount, RUBLE)} ${count(Number(decimals.padEnd(2, "0")), KOPECK)}`;
  }
  const part = count(fraction, FRACTIONS[decimals.length - 1] ?? WHOLE);
  return `${count(amount, WHOLE)} ${part} ${counted?.[1] ?? ""}`.trim();
}

function count(amount: number, forms: Forms) {
  return `${spellWhole(amount, { feminine: /[ая]$/.test(forms[0]) })} ${pluralRu(amount, ...forms)}`;
}

function spellWhole(amount: number, { feminine = false } = {}): string {
  const scale = SCALES.find(([size]) => amount >= size);
  if (scale) {
    const [size, forms] = scale;
    const rest = amount % size;
    return count(Math.trunc(amount / size), forms) + (rest ? ` ${spellWhole(rest, { feminine })}` : "");
  }
  const units = amount % 10;
  const last = feminine && units <= 2 && pluralRu(amount, "одна", "две", "");
  if (!last) return `${amount}`;
  return amount > units ? `${amount - units} ${last}` : last;
}
