import { createElement, Fragment, type ReactNode } from "react";
import { type InlineSegment, type MarkdownBlock, parseInlineMarkdown } from "../lib/markdown.ts";
import "./MarkdownBlocks.css";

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
    return <Fragment key={key}>{text}</Fragment>;
  });
}

/** `tail` follows the last word, inside the last block: the caret of an answer that still grows. */
export function MarkdownBlocks({ blocks, tail }: { blocks: readonly MarkdownBlock[]; tail?: ReactNode }) {
  return blocks.map((block, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: blocks of a growing text keep their places
    <Block key={index} block={block} tail={index === blocks.length - 1 ? tail : null} />
  ));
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
          <span className="md-marker">{block.type === "ol" ? block.marker : "•"}</span>
          <span className="md-text">
            <InlineSegments segments={block.segments} />
            {tail}
          </span>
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
        <div className="md-table-row">
          {block.cells.map((cell, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a cell has nothing but its place
            <Fragment key={index}>
              {index > 0 && "  |  "}
              <InlineSegments segments={parseInlineMarkdown(cell)} />
            </Fragment>
          ))}
          {tail}
        </div>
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
