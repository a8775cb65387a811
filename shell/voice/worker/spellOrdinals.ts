const UNITS = " I II III IV V VI VII VIII IX".split(" ");
/** Each at the place of its value. */
const ROMANS = ["", "X", "XX"].flatMap((tens) => UNITS.map((units) => tens + units));

/** «4-го» */
const SUFFIX = "(?:-(?:го|му|[йм])(?!\\p{L}))?";
/** X and XX behind a word mostly stand for something else, as in «товар X закончился», and so they do in «от X до Y». */
const IS_NUMBER =
  "(?:(?<!\\p{L}{3}\\sX+|X(?=\\s[^и\\s]{1,2}\\s))|(?<=(?:глав|раздел|част|том)\\p{L}{0,3}\\sX+)|(?=\\sвек))";
const OTHERS = "(?:(?: и | по |, |[–-])[IVX]+){0,9}";
const ROMAN = new RegExp(
  "(?<![\\p{L}\\d/]|[\\dA-Za-z]\\s)[IVX]+(?![\\p{L}\\d/])" +
    `(?:(?<=[IVX]{2})(?<!XX)(?!\\s[A-Za-z])|${IS_NUMBER}(?=${OTHERS}${SUFFIX}[^\\S\\n](?!и\\s)\\p{Script=Cyrillic}))`,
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
/** «За 2 квартала» is half a year. */
const DURATION =
  "(?:(?<=(?:за|на|через|все|эти|каждые|ещё|почти|последние|прошлые|предыдущие|следующие|ближайшие|первые|прошло|осталось)\\s)" +
  "(?:[2-4][–-])?[2-4]\\sквартала|[2-4]\\sквартала\\s(?:подряд|назад))";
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
  let spoken = text.replace(ROMAN, (written) =>
    ROMANS.includes(written) ? `${ROMANS.indexOf(written)}` : written,
  );
  for (const { numbers, endings } of ORDERED) {
    spoken = spoken.replace(numbers, (written, list: string, until?: string, nounEnding = "") => {
      // «В течение 4 кварталов»
      if (nounEnding === "ов" && !list.includes(" и ")) return written;
      return spellEach(list, until ? "ого" : endings.get(nounEnding));
    });
  }
  return spoken.replace(DAYS, spellDays).replace(/(?<!\p{L})([вкс])(?= втор[оы])/giu, "$1о");
}

/** In «с 1 по 3 квартал» the noun belongs to both. */
function numbersBefore(noun: string, number: string) {
  const one = number + SUFFIX;
  const several = `(?:(?:${number}, ){0,9}${one}(?: и | или )|${one}[–-])?${one}`;
  return `(?<![\\p{L}\\d]|\\d[.,:/–-])(${several})(?=\\s(?:(по|на)\\s${one}\\s)?${noun}(?!\\p{L}))`;
}

function spellDays(written: string, word = "", days = "") {
  const before = word && `${word} `;
  const ending = DAY_ENDINGS.get(word.toLowerCase());
  const [first = "", last] = days.split(/[–-](?=\d)/);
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
