import { capToSentence, cleanTitleText } from "../../domain/utils/docTitleHeuristic.ts";
import type { NamedFile } from "./uploadState.ts";

/**
 * The server takes each title once, and all invoices of a firm begin with its name. So where the same title was proposed for
 * several files, each gets the first line in front that stands in no other of them. What the user has written stays.
 */
export function tellApart(files: NamedFile[]): NamedFile[] {
  const alike = Map.groupBy(files, ({ proposedTitle }) => proposedTitle);
  const counts = new Map([...alike].map(([title, namesakes]) => [title, countFilesByLine(namesakes)]));
  return files.map((file) => {
    const { proposedTitle, isTitleTyped } = file;
    if (isTitleTyped || !proposedTitle || alike.get(proposedTitle)?.length === 1) return file;
    const ownLine = linesOf(file).find((line) => {
      const essence = essenceOf(line);
      const isOwn = counts.get(proposedTitle)?.get(essence) === 1;
      return isOwn && essence.length > 1 && !essenceOf(proposedTitle).includes(essence);
    });
    const title = ownLine ? capToSentence(`${cleanTitleText(ownLine)}, ${proposedTitle}`) : proposedTitle;
    return { ...file, title };
  });
}

function countFilesByLine(files: NamedFile[]) {
  const counts = new Map<string, number>();
  for (const file of files) {
    for (const line of new Set(linesOf(file).map(essenceOf))) counts.set(line, (counts.get(line) ?? 0) + 1);
  }
  return counts;
}

const linesOf = ({ textPages = [] }: NamedFile) => textPages.flat();

/** Signs and capitals don't make another line, and are what recognition gets wrong first. */
const essenceOf = (line: string) => line.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "");
