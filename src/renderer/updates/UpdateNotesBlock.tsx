import { MarkdownBlocks } from "../kit/MarkdownBlocks.tsx";
import { parseMarkdownBlocks } from "../lib/markdown.ts";

/** The notes that the server sends along with a build. */
export function UpdateNotesBlock({ notes, className = "" }: { notes?: string | null; className?: string }) {
  const text = notes?.trim();
  return (
    text && (
      <div className={`update-notes-md ${className}`}>
        <MarkdownBlocks blocks={parseMarkdownBlocks(text)} />
      </div>
    )
  );
}
