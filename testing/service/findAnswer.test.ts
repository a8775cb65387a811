/*
 * Checks `findAnswer` against the office group with two further documents, which share one text
 * and differ in title and in whether they are marked as indexed. They are added after
 * `officeGroup` has set `lastReadyDocument`, and the tests read that one group without changing it
 * themselves.
 */
import { expect, test } from "vitest";
import { addDocument } from "./documents.ts";
import { findAnswer } from "./findAnswer.ts";
import { officeGroup } from "./officeGroup.ts";

const office = officeGroup();
/**
 * The third line begins with a small letter, so `linesOf` joins it to the second, and the first
 * case below can expect the whole sentence as one quoted line.
 */
const text = "ПРАВИЛА ПАРКОВКИ\nУ ворот стоят не дольше\nдвадцати минут.\nСрок поставки клумб — неделя.";
const file = { filename: "Парковка.txt", type: "text/plain", bytes: Buffer.from(text) };
addDocument(office, { title: "Парковка", graph_indexed: true }, file, null);
// `quote` takes lines from indexed documents only, so a question that names this one falls through
// to `describe`.
addDocument(office, { title: "Клумбы" }, file, null);

const reference = (title: string) => {
  const document = office.documents.find((candidate) => candidate.title === title);
  return `${title} (документ ${document?.id}). `;
};

test("the questions of the demo get the answers that were written for them, whatever is uploaded", () => {
  const questions = office.readyAnswers.filter(({ question }) => question);
  expect(questions.map(({ question = "" }) => findAnswer(office, question))).toEqual(questions);
});

test.each([
  { asked: "Сколько минут можно стоять у ворот?", said: "- У ворот стоят не дольше двадцати минут." },
  { asked: `${reference("Парковка")}Какой срок?`, said: "- Срок поставки клумб — неделя." },
  { asked: `${reference("Договор № 14-М с библиотекой")}Какая гарантия?`, said: "3.2. Гарантия — 24 месяца" },
  { asked: `${reference("Договор поставки № 27-П")}Какой срок поставки?`, said: "**7 рабочих дней**" },
  { asked: `${reference("Парковка")}О чём он?`, said: "начинается так:\n\n- ПРАВИЛА ПАРКОВКИ" },
  { asked: `${reference("Премии за IV квартал")}Сколько?`, said: "файл защищён паролем" },
  { asked: `${reference("Клумбы")}Какой срок?`, said: "я ещё читаю" },
  { asked: "Какая завтра погода?", said: "я ничего не нашёл" },
])("«$asked» is answered with «$said»", ({ asked, said }) => {
  expect(findAnswer(office, asked).answer).toContain(said);
});
