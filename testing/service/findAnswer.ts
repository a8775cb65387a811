import type { AnswerSource } from "../../src/domain/utils/chat.ts";
import { splitDocumentRefs } from "../../src/renderer/documents/documentRef.ts";
import type { Document } from "./documents.ts";
import type { Group } from "./Group.ts";

type Answer = { question?: string; answer: string; sources: AnswerSource[] };

/** An answer that the assistant has ready, for questions in which each of the patterns is found. */
export type ReadyAnswer = Answer & { keywords: string[] };

const QUOTED_LINES = 3;
/** How many of a question's words a line has in common with it, where nothing else tells which document is meant. */
const LEAST_SHARE = 2 / 3;
/** Words that say how something is asked, not what about. */
const ASKING =
  /^(как|скольк|котор|когда|поче|зачем|можно|нужно|есть|этот|этом|скаж|расска|докум|файл|привет|здравс)/;

/** What the assistant says to a question. One that names documents is answered from them. */
export function findAnswer({ documents, readyAnswers, lastReadyDocument }: Group, query: string): Answer {
  const parts = splitDocumentRefs(query);
  const namedIds = parts.flatMap((part) => (part.type === "ref" ? part.id : []));
  const named = documents.filter(({ id }) => namedIds.includes(id));
  const question = parts.flatMap((part) => (part.type === "text" ? part.text : [])).join(" ");
  const [ready] = readyAnswers
    .filter(({ keywords }) => keywords.every((pattern) => new RegExp(pattern).test(plain(question))))
    .sort((a, b) => b.keywords.length - a.keywords.length);

  if (named.length > 0) {
    const isAboutThem = ready?.sources.some(({ document_id }) => namedIds.includes(Number(document_id)));
    if (ready && isAboutThem) return ready;
    const answers = named.map((document) => quote([document], question, 0) ?? describe(document));
    return {
      question: question.replace(/^[\s.]+/, "") || named[0]?.title,
      answer: answers.map(({ answer }) => answer).join("\n\n"),
      sources: answers.flatMap(({ sources }) => sources),
    };
  }
  const added = documents.filter(({ id }) => id > lastReadyDocument);
  const fitting = ready?.keywords.length ? ready : null;
  const nothing = ready ?? { answer: "В документах группы об этом ничего нет.", sources: [] };
  return quote(added, question) ?? fitting ?? quote(documents, question) ?? nothing;
}

/** The lines of a document that have most in common with the question; null when that is too little. */
function quote(documents: Document[], question: string, leastShare = LEAST_SHARE): Answer | null {
  const stems = plain(question)
    .match(/[а-я\w]{4,}/g)
    ?.filter((word) => !ASKING.test(word))
    // Endings change from sentence to sentence.
    .map((word) => new RegExp(`(?<![а-я\\w])${word.slice(0, Math.max(3, Math.min(word.length - 2, 6)))}`));
  if (!stems?.length) return null;
  const count = (text: string) => stems.filter((stem) => stem.test(plain(text))).length;
  const lines = documents
    .filter(({ graph_indexed }) => graph_indexed)
    .flatMap((document) => linesOf(document).map((text) => ({ document, text })))
    .filter(({ text }) => count(text) > 0)
    .map((line) => ({ ...line, score: count(`${line.document.title} ${line.text}`) }));
  const [best] = lines.toSorted((a, b) => b.score - a.score);
  if (!best || best.score < stems.length * leastShare) return null;
  const { document, score } = best;
  const quoted = lines.filter((line) => line.document === document && line.score === score);
  const texts = quoted.slice(0, QUOTED_LINES).map(({ text }) => text);
  return answerWith(document, `В документе «${document.title}» об этом сказано:`, texts);
}

/** For a question that none of its lines answers. */
function describe(document: Document): Answer {
  const { title, graph_error, jobs } = document;
  if (jobs.some(({ status }) => status !== "failed")) {
    return answerWith(document, `Документ «${title}» я ещё читаю. Спросите через несколько секунд.`);
  }
  if (graph_error) return answerWith(document, `Документ «${title}» прочитать не удалось. ${graph_error}.`);
  const lines = linesOf(document).slice(0, QUOTED_LINES);
  if (lines.length === 0) return answerWith(document, `В документе «${title}» нет текста.`);
  return answerWith(document, `Документ «${title}» начинается так:`, lines);
}

function answerWith({ id, title }: Document, text: string, lines: string[] = []): Answer {
  return {
    answer: [text, lines.map((line) => `- ${line}`).join("\n")].filter(Boolean).join("\n\n"),
    sources: lines.map((text) => ({ document_id: id, title, text })),
  };
}

/** Without what marks headings and lists; a line that begins with a small letter goes on with the one before. */
function linesOf({ content }: Document) {
  const lines = (content ?? "").replace(/\n(?=[a-zа-яё])/g, " ").split("\n");
  return lines.map((line) => line.replace(/^[\s#>*|—-]+|[\s|]+$/g, "")).filter((line) => line.includes(" "));
}

const plain = (text: string) => text.toLowerCase().replaceAll("ё", "е");
