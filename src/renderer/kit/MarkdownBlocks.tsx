import { createElement, Fragment, type ReactNode } from "react";
import { type InlineSegment, type MarkdownBlock, parseInlineMarkdown } from "../lib/markdown.ts";
import "./MarkdownBlocks.css";

/** Numbers and names in the cells of a table stay whole; longer ones may take several lines. */
const LONGEST_IN_LINE = 20;

/** Of a text that grows only the last piece changes, so that what is selected before it stays so. */
const PIECES = /.{80}\S*\s?|.+/gs;

export function InlineSegments({ segments }: { segments: readonly InlineSegment[] }) {
  return segments.map(({ text, code, bold, italic }, index) => {
    const key = `${index}`;
    if (code) {
      return (
        <code key={key} className="md-code">
          {text}
        </code>
      );
    }
    if (bold) return <strong key={key}>{text}</strong>;
    if (italic) return <em key={key}>{text}</em>;
    return <Fragment key={key}>{text.match(PIECES)}</Fragment>;
  });
}

/** `tail` follows the last word, inside the last block: the caret of an answer that still grows. */
export function MarkdownBlocks({ blocks, tail }: { blocks: readonly MarkdownBlock[]; tail?: ReactNode }) {
  // Blocks of a growing text keep their places.
  const draw = (index: number) => {
    const block = blocks[index];
    return block && <Block key={index} block={block} tail={index === blocks.length - 1 ? tail : null} />;
  };
  const isRow = (index: number) => blocks[index]?.type === "table";
  return blocks.map((_, index) => {
    if (!isRow(index)) return draw(index);
    // The first row draws those that follow it, so that their columns stand in line.
    if (isRow(index - 1)) return null;
    const rows = [];
    for (let row = index; isRow(row); row++) rows.push(draw(row));
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: as above
      <div key={index} className="md-table">
        <table>
          <tbody>{rows}</tbody>
        </table>
      </div>
    );
  });
}

function Block({ block, tail }: { block: MarkdownBlock; tail: ReactNode }) {
  switch (block.type) {
    case "h":
      return createElement(
        `h${block.level}`,
        { className: `md-h md-h${block.level}` },
        <InlineSegments segments={block.segments} />,
        tail,
      );
    case "ul":
    case "ol":
      return (
        <div className="md-li">
          <span className="md-marker">{block.type === "ol" ? block.marker : "•"} </span>
          <InlineSegments segments={block.segments} />
          {tail}
        </div>
      );
    case "pre":
      return (
        <pre className="md-pre">
          {block.text}
          {tail}
        </pre>
      );
    case "table":
      return (
        <tr className="md-table-row">
          {block.cells.map((cell, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a cell has nothing but its place
            <td key={index} className={cell.length > LONGEST_IN_LINE ? "md-cell text" : "md-cell"}>
              {index > 0 && <span className="md-bar">{"  |  "}</span>}
              <InlineSegments segments={parseInlineMarkdown(cell)} />
              {index === block.cells.length - 1 && tail}
            </td>
          ))}
        </tr>
      );
    case "p":
      return (
        <p className="md-p">
          <InlineSegments segments={block.segments} />
          {tail}
        </p>
      );
  }
}
