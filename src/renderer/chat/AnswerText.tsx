import { memo, type ReactNode } from "react";
import { MarkdownBlocks } from "../kit/MarkdownBlocks.tsx";
import { parseMarkdownBlocks } from "../lib/markdown.ts";
import { cleanAnswer } from "./cleanAnswer.ts";
import { splitAnswer } from "./splitAnswer.ts";

/** What the assistant has written. `tail` follows the last word. */
export function AnswerText({ text, tail }: { text: string; tail?: ReactNode }) {
  const parts = splitAnswer(text);
  return parts.map((part, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: parts of a growing text keep their places
    <Part key={index} text={part} tail={index === parts.length - 1 ? tail : undefined} />
  ));
}

/** While an answer grows, all parts but the last stay as they are. */
const Part = memo(({ text, tail }: { text: string; tail: ReactNode }) => (
  <MarkdownBlocks blocks={parseMarkdownBlocks(cleanAnswer(text))} tail={tail} />
));
