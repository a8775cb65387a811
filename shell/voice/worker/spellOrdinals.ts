/** Between the ends of a range. */
const RANGE = "(?:[–—-]| [–-] )";
const UNITS = " I II III IV V VI VII VIII IX".split(" ");
/** Each at the place of its value. */
const ROMANS = ["", "X", "XX"].flatMap((tens) => UNITS.map((units) => tens + units));

/** «4-го» */
const SUFFIX = "(?:-(?:го|му|[йм])(?!\\p{L}))?";
/** Beginnings of nouns that end like «строк», but mostly stand behind a place in a row. */
const PLACES = "куб|пот|ур|участ|бл|спис|ср|поряд|отрез";
/** Words behind a quantity, not behind a place in a row: mostly the genitive plural. A name begins with a capital letter. */
const QUANTITY = new RegExp(
  `^(?!\\p{Lu})(?:.*(?:[оеё]в|(?<!юбил)ей|(?<!^(?:${PLACES}))[ео]к|иц)|` +
    "лет|раз|штук|тонн|секунд|минут|недель|тысяч|рабочих|календарных|евро|руб|тыс|млн|млрд|чел|шт|дн)\\.?$",
  "u",
);
/** «I и II», with the Russian words around them. */
const ROMAN = new RegExp(
  "(?<=(\\p{Script=Cyrillic}{3}\\s)?)(?<![\\p{L}\\d/+]|[\\dA-Za-z+]\\s|[a-z]-)" +
    `([IVX]+(?:(?: и | или | по |, |${RANGE})[IVX]+){0,9})(?![\\p{L}\\d/]|-\\d|\\s[\\dA-Za-z])` +
    `(?=(?:${SUFFIX}[^\\S\\n](\\p{Script=Cyrillic}+\\.?))?)`,
  "gu",
);

const FIRST =
  "перв втор трет четвёрт пят шест седьм восьм девят десят одиннадцат двенадцат тринадцат четырнадцат пятнадцат " +
  "шестнадцат семнадцат восемнадцат девятнадцат";
const TENS = "двадцат тридцат сороков пятидесят шестидесят семидесят восьмидесят девяност";
const STEMS = new Map([
  ...FIRST.split(" ").map((stem, index) => [index + 1, stem] as const),
  ...TENS.split(" ").map((stem, index) => [20 + 10 * index, stem] as const),
  [2000, "двухтысячн"],
]);
const STRESSED_ENDING = [2, 6, 7, 8, 40];
const THIRD = new Map([
  ["ый", "ий"],
  ["ое", "ье"],
  ["ого", "ьего"],
  ["ому", "ьему"],
  ["ым", "ьим"],
  ["ом", "ьем"],
]);

/** From the ending of a noun to that of its number. */
const ENDINGS = new Map([
  ["", "ый"],
  ["а", "ого"],
  ["у", "ому"],
  ["ом", "ым"],
  ["е", "ом"],
  ["ы", "ый"],
  ["ов", "ого"],
  ["ах", "ом"],
]);
const YEAR = "(?:19|20)\\d\\d";
const COUNTING =
  "за|на|через|все|эти|каждые|ещё|почти|последние|прошлые|прошедшие|предыдущие|следующие|ближайшие|первые|" +
  "прошло|займ[её]т|\\p{L}+с[яь]";
/** «За 2 квартала» is half a year, and so is «срок: 2 квартала». */
const DURATION =
  `(?:(?:(?<!\\p{L}\\s)|(?<=(?<!\\p{L})(?:${COUNTING})\\s))[2-4]\\sквартала|` +
  "[2-4]\\sквартала\\s(?:подряд|назад|вперёд))";
const ORDERED = [
  { noun: "квартал", number: `(?!${DURATION})[1-4]`, endings: ENDINGS },
  { noun: "век", number: "(?:[5-9]|1\\d|2[01])", endings: ENDINGS },
  // «К 2026 году», but «в 2026 году».
  { noun: "год", number: `(?<=(?<!\\p{L})(?:ко?|по)\\s)${YEAR}`, endings: new Map([["у", "ому"]]) },
  { noun: "год", number: YEAR, endings: new Map([...ENDINGS, ["у", "ом"]]) },
].map(({ noun, number, endings }) => {
  const forms = `${noun}(${[...endings.keys()].join("|")})`;
  return { numbers: new RegExp(numbersBefore(forms, number), "giu"), endings };
});

/** From a preposition to the ending of the day behind it. */
const DAY_ENDINGS = new Map([
  ["с", "ого"],
  ["со", "ого"],
  ["от", "ого"],
  ["до", "ого"],
  ["к", "ому"],
  ["ко", "ому"],
  ["на", "ое"],
  ["по", "ое"],
  ["за", "ое"],
  ["под", "ое"],
  ["между", "ым"],
  ["перед", "ым"],
]);
const MONTHS = "(?:января|февраля|марта|апреля|мая|июня|июля|августа|сентября|октября|ноября|декабря)";
/** With the word before them. */
const DAYS = new RegExp(
  `(?:(?<!\\p{L})(\\p{L}+)\\s)?${numbersBefore(MONTHS, "(?:[12]\\d|3[01]|0?[1-9])")}`,
  "giu",
);

/** Writes numbers that tell a place in a row, such as «IV квартал», as they are said in their case. */
export function spellOrdinals(text: string) {
  let spoken = text.replace(ROMAN, spellRoman);
  for (const { numbers, endings } of ORDERED) {
    spoken = spoken.replace(numbers, (written, list: string, until?: string, nounEnding = "") => {
      // «В течение 4 кварталов», «в 2 кварталах отсюда»
      if (/ов|ах/.test(nounEnding) && !/\d\D+\d/.test(list)) return written;
      return spellEach(list, until ? "ого" : endings.get(nounEnding));
    });
  }
  return spoken.replace(DAYS, spellDays).replace(/(?<!\p{L})([вкс])(?= втор[оы])/giu, "$1о");
}

function spellRoman(written: string, wordBefore = "", list = written, wordBehind = "") {
  // X mostly stands for something else, as in «товар X закончился», «от X до Y» or «до X рублей».
  const isX =
    /^[X –—-]+$/.test(list) &&
    !/^в(?:ек|\.)/.test(wordBehind) &&
    (QUANTITY.test(wordBehind) || (/^X+$/.test(list) && (wordBefore || wordBehind.length <= 2)));
  const isNumber = /[IVX][IV]|IX/.test(list) || (wordBehind && !["и", "или"].includes(wordBehind) && !isX);
  if (!isNumber) return written;
  return list.replace(/[IVX]+/g, (roman) => (ROMANS.includes(roman) ? `${ROMANS.indexOf(roman)}` : roman));
}

/** In «с 1 по 3 квартал» the noun belongs to both, in «мест 3 на 1 квартал» to the second only. */
function numbersBefore(noun: string, number: string) {
  const one = number + SUFFIX;
  // Some type the Latin letter.
  const until = `(?<=(?<!\\p{L})[сc]о?\\s\\S+\\s)(по|на)\\s${one}\\s`;
  const several = `(?:(?:${number}, ){0,9}${one}(?: и | или )|${one}${RANGE})?${one}`;
  return `(?<![\\p{L}\\d]|\\d[.,:/–—-]|№\\s)(${several})(?=\\s(?:${until})?${noun}(?!\\p{L}))`;
}

function spellDays(written: string, word = "", days = "") {
  const before = word && `${word} `;
  const ending = DAY_ENDINGS.get(word.toLowerCase());
  const [first = "", last] = days.split(new RegExp(`${RANGE}(?=\\d)`));
  if (!last) return before + spellEach(days, ending);
  // «Отпуск 1–14 февраля», but «до 1–14 февраля»
  return ending ? written : `${before}с ${spellEach(first, "ого")} по ${spellEach(last, "ое")}`;
}

function spellEach(numbers: string, ending = "ого") {
  return numbers.replace(new RegExp(`(\\d+)${SUFFIX}`, "gu"), (written, figures: string) => {
    const number = Number(figures);
    const last = [number, number % 100, number % 10].find((part) => STEMS.has(part));
    if (!last) return written;
    const spoken = `${STEMS.get(last)}${endingOf(last, ending)}`;
    return last === number ? spoken : `${number - last} ${spoken}`;
  });
}

function endingOf(number: number, ending: string) {
  if (number === 3) return THIRD.get(ending);
  return ending === "ый" && STRESSED_ENDING.includes(number) ? "ой" : ending;
}
