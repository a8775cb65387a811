import { pluralRu } from "../../../src/domain/utils/pluralRu.ts";
import { spellOrdinals } from "./spellOrdinals.ts";

type Forms = readonly [one: string, few: string, many: string];

const RUBLE: Forms = ["рубль", "рубля", "рублей"];
const DOLLAR: Forms = ["доллар", "доллара", "долларов"];
const EURO: Forms = ["евро", "евро", "евро"];
const KOPECK: Forms = ["копейка", "копейки", "копеек"];
const CENT: Forms = ["цент", "цента", "центов"];
const PERCENT: Forms = ["процент", "процента", "процентов"];
const SQUARE_METRE: Forms = ["квадратный метр", "квадратных метра", "квадратных метров"];
const CUBIC_METRE: Forms = ["кубический метр", "кубических метра", "кубических метров"];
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
const HUNDREDTHS = new Map([
  [RUBLE, KOPECK],
  [DOLLAR, CENT],
  [EURO, CENT],
]);

const ABBREVIATIONS = new Map([
  ["₽", RUBLE],
  ["$", DOLLAR],
  ["€", EURO],
  ["руб", RUBLE],
  ["%", PERCENT],
  ["м²", SQUARE_METRE],
  ["м³", CUBIC_METRE],
  ["тыс", THOUSAND],
  ["млн", MILLION],
  ["млрд", BILLION],
]);
const BLANK = "[^\\S\\n]";
const SCALE = "(?:тыс|млн|млрд)(?!\\p{L})";
const IS_COUNTED = `(?<=(?:\\d|${SCALE}\\.?)\\s?)`;
/** With its full stop, unless a sentence ends there. */
const ABBREVIATION = new RegExp(
  `(?<!\\s)\\s*([₽€%]|${IS_COUNTED}(?:\\$|м[²³])|(?<!\\p{L})(?:руб|тыс|млн|млрд)(?!\\p{L}))` +
    "(?:\\.(?=[,;)/]|\\s[а-яё₽€$(+—–]))?",
  "gu",
);
/** «кв. м», «куб.метров», and «м2» where a text has lost the height of its figures */
const METRE = new RegExp(`${IS_COUNTED}(?:(кв|куб)\\.?\\s?м(?:етр(?:а|ов)?)?|м([23]))(?![\\p{L}\\d])`, "gu");
const AMOUNT = `\\d+(?:${BLANK}\\d{3})*(?!\\d)(?:[.,]\\d+)?`;
/** The engines would read the signs of «$A$1» and «(B$2» as money. */
const FIXED_CELL = /(?:\$([A-Z]{1,3})|(?<=[=(:;,/+-])([A-Z]))\$?(?=[\d:;)])/g;
/** Before the sum in «пакет 2 €1 200»: the sign belongs to the number that it touches. */
const BEFORE_SUM = new RegExp(`${IS_COUNTED}\\s(?=[₽€$]\\d)`, "gu");
/** «€1,5 млн» */
const MONEY_BEFORE_AMOUNT = new RegExp(
  `(?!${IS_COUNTED})([₽€$])${BLANK}?(${AMOUNT}(?:[–-]${AMOUNT})?(?:\\s?${SCALE})?)(?![A-Za-z\\d]|[.,]\\d)`,
  "gu",
);

// The engines read neither these signs nor a plus. Numbers behind «чем» and «примерно» need no other case.
const COMPARISONS = new Map([
  [">", "больше чем"],
  ["<", "меньше чем"],
  ["≥", "не меньше чем"],
  [">=", "не меньше чем"],
  ["≤", "не больше чем"],
  ["<=", "не больше чем"],
  ["≈", "примерно"],
  ["~", "примерно"],
]);

const COUNTED = [RUBLE, DOLLAR, EURO, PERCENT, SQUARE_METRE, CUBIC_METRE, THOUSAND, MILLION, BILLION];
const NOUN = `(?:${COUNTED.flat().join("|")})(?!\\p{L})`;
const FIGURE = "(?:[\\s()–-]{0,3}\\d)";
/** With the code of its country; only a sum can be as long, and a bracket or a line behind it begins something else. */
const TELEPHONE = new RegExp(
  `(\\+(?:7${FIGURE}{10}|(?!7)\\d${FIGURE}{9}(?:${BLANK}?[–-]?\\d){0,5})(?!\\d|${BLANK}${NOUN}))`,
  "u",
);
// What stands close to further figures is a date, a telephone number or the like.
const NUMBER = new RegExp(
  `(?<![\\p{L}\\d]|\\d[.,]|\\d${BLANK})` +
    `(0|[1-9]\\d{0,2}(?:${BLANK}\\d{3}){1,3}|[1-9]\\d{0,8})(?:([.,])(\\d{1,${FRACTIONS.length}}))?` +
    `(?!\\d|[.,]\\d|${BLANK}\\d|-\\d\\d-)` +
    `(?:${BLANK}(${NOUN}))?(?=(\\p{L})?)`,
  "gu",
);

/**
 * Writes numbers as people say them. The engines read whole numbers below a thousand well, and these stay figures; a
 * million is «один тысяч» to them, and 0,15 «ноль и один пять десятых».
 */
export function spellNumbers(text: string) {
  return (
    spellOrdinals(text)
      .replace(FIXED_CELL, "$1$2")
      .replace(BEFORE_SUM, ", ")
      .replace(MONEY_BEFORE_AMOUNT, "$2 $1")
      .replace(
        /(?<![^\s(«])([<>]=?|[≥≤≈~])\s?(?=[-−–+]?\d)/g,
        (_, sign: string) => `${COMPARISONS.get(sign)} `,
      )
      // A dash has a blank behind it, and a range a number before it.
      .replace(/(?<![^\s(«])(?:−\s?|(?<!\d\s)[-–])(?=\d)/g, "минус ")
      .replace(/(?<!\s)\s*×\s*(?=\d)|(?<=\d)(?<!\b0)\s?[xх]\s?(?=\d)/g, " на ")
      .replace(/\s=\s/g, " равно ")
      .replace(METRE, (_, kind?: string, power?: string) => (kind === "кв" || power === "2" ? "м²" : "м³"))
      // «100%-ная»
      .replace(/\s?%-(?=н[а-яё]{2})/g, "-процент")
      .replace(/(?<!\d)100-(?=процентн)/g, "сто")
      .replace(ABBREVIATION, (_, sign: string) => ` ${ABBREVIATIONS.get(sign)?.[2]}`)
      .split(TELEPHONE)
      .map((part, index) => (index % 2 ? part : spellSums(part)))
      .join("")
  );
}

function spellSums(text: string) {
  return text
    .replace(/(?<![^\s(«])\+(?:\s|(?=\d))/g, "плюс ")
    .replace(/(?<=[\dа-яё])\+(?=\d)/g, " плюс ")
    .replace(NUMBER, spellNumber);
}

function spellNumber(written: string, whole: string, point = "", decimals = "", noun = "", unit = "") {
  // «Пункт 3.1»
  if (point === "." && !noun) return written;
  const amount = Number(whole.replace(/\s/g, ""));
  const spoken = spellAmount(amount, decimals, noun);
  return unit && spoken !== written ? `${spoken} ` : spoken;
}

function spellAmount(amount: number, decimals: string, written: string) {
  const counted = COUNTED.find((forms) => forms.includes(written));
  const fraction = Number(decimals);
  if (fraction === 0) return counted ? count(amount, counted) : spellWhole(amount);
  const hundredth = counted && HUNDREDTHS.get(counted);
  if (hundredth && decimals.length <= 2) {
    return `${count(amount, counted)} ${count(Number(decimals.padEnd(2, "0")), hundredth)}`;
  }
  const part = count(fraction, FRACTIONS[decimals.length - 1] ?? WHOLE);
  // «Два квадратных метра», but «пять десятых квадратного метра»
  const noun = counted?.[1].replace(/[иы]х /, "ого ") ?? "";
  return `${count(amount, WHOLE)} ${part} ${noun}`.trim();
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
