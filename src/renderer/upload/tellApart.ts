import {
  capToSentence,
  cleanTitleText,
  isSentenceAt,
  titleFromFileName,
} from "../../domain/utils/docTitleHeuristic.ts";
import type { NamedFile } from "./uploadState.ts";

/**
 * The server takes each title once, and all invoices of a firm begin with its name. So where the same title was proposed for
 * several files, each gets the first line in front that stands in no other of them. Where that is a sentence of a report or a
 * row of a table, the name of the file says more, as it does where the group has the title already: the tables of all weeks
 * have the same columns. What the user has written stays.
 */
export function tellApart(files: NamedFile[]): NamedFile[] {
  const texts = new Map(files.map((file) => [file, wordsOf(linesOf(file).join("\n"))]));
  const alike = Map.groupBy(files, ({ proposedTitle }) => proposedTitle);
  return files.map((file) => {
    const { proposedTitle, isTitleTyped, inGroup } = file;
    const namesakes = alike.get(proposedTitle)?.filter((other) => other !== file) ?? [];
    const isUnique = namesakes.length === 0 && inGroup !== "title";
    if (isTitleTyped || !proposedTitle || isUnique || inGroup === "file") return file;
    // The cells of a table make one line here and several there, so the others are searched as a whole.
    const known = [wordsOf(proposedTitle), ...namesakes.map((other) => texts.get(other) ?? "")];
    const lines = linesOf(file);
    const place = lines.findIndex((line) => {
      const words = wordsOf(line);
      return words.trim().length > 1 && !known.some((text) => text.includes(words));
    });
    // The document that has the title in the group may have all its lines, too.
    const ownLine = namesakes.length > 0 ? lines[place] : undefined;
    if (!ownLine || ownLine.includes(";") || isSentenceAt(place, lines)) {
      const ownName = titleFromFileName(file.name);
      const isShared = namesakes.some(({ name }) => titleFromFileName(name) === ownName);
      if (ownName && !isShared) return { ...file, title: ownName };
    }
    const title = ownLine ? capToSentence(`${cleanTitleText(ownLine)}, ${proposedTitle}`) : proposedTitle;
    return { ...file, title };
  });
}

const linesOf = ({ textPages = [], isDoubtful }: NamedFile) => (isDoubtful ? [] : textPages.flat());

/** Signs and capitals don't make another line, and are what recognition gets wrong first. */
const wordsOf = (text: string) => ` ${text} `.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, " ");
