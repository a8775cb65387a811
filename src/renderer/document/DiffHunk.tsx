import type { DiffLine, VersionDiffResult } from "../../domain/services/client/versions.ts";
import { Icon } from "../kit/Icon.tsx";
import { cutBySpans } from "./cutBySpans.ts";
import { pairSplitRows } from "./pairSplitRows.ts";
import "./DiffHunk.css";

/** The edits of the assistant that can be taken back, and those chosen for it. */
export type EditMarks = {
  /** By the number of the earlier version's line. */
  anchors: Map<number, number>;
  chosen: number[];
  isDisabled: boolean;
  onToggle: (editIndex: number) => void;
};

type Props = VersionDiffResult["hunks"][number] & {
  isSplit: boolean;
  /** Null where nothing can be taken back: the column of the marks is missing. */
  marks: EditMarks | null;
};

/** One changed place of a text with the lines around it, in one column or in two. */
export function DiffHunk({ header, lines, isSplit, marks }: Props) {
  const rows = isSplit ? pairSplitRows(lines) : lines.map((line) => ({ left: line, right: undefined }));
  const rowClass = ["diff-row", isSplit && "split", marks && "marked"].filter(Boolean).join(" ");
  return (
    <>
      <p className="hunk-head">{header}</p>
      <div className="hunk">
        {rows.map(({ left, right }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a comparison never move
          <div key={index} className={rowClass}>
            {marks && <UndoMark line={left} {...marks} />}
            {isSplit ? (
              <>
                <DiffSideCell line={left} side="old" isChosen={isChosen(left, marks)} />
                <DiffSideCell line={right} side="new" />
              </>
            ) : (
              <DiffSideCell line={left} side="both" isChosen={isChosen(left, marks)} />
            )}
          </div>
        ))}
      </div>
    </>
  );
}

function editOf(line: DiffLine | undefined, { anchors }: EditMarks) {
  return line?.op === "del" ? anchors.get(line.old_lineno ?? 0) : undefined;
}

function isChosen(line: DiffLine | undefined, marks: EditMarks | null) {
  const edit = marks ? editOf(line, marks) : undefined;
  return edit !== undefined && marks?.chosen.includes(edit);
}

function UndoMark({ line, ...marks }: EditMarks & { line: DiffLine | undefined }) {
  const edit = editOf(line, marks);
  if (edit === undefined) return <span />;
  return (
    <button
      type="button"
      className="undo-mark"
      aria-pressed={marks.chosen.includes(edit)}
      aria-label={`Отметить правку ${edit} к отмене`}
      title="Отменить эту правку"
      disabled={marks.isDisabled}
      onClick={() => marks.onToggle(edit)}
    >
      <Icon name="minus" size={18} />
    </button>
  );
}

type SideProps = { line: DiffLine | undefined; side: "old" | "new" | "both"; isChosen?: boolean };

function DiffSideCell({ line, side, isChosen }: SideProps) {
  if (!line) return <div className="diff-side none" />;
  const { op, text, old_lineno, new_lineno } = line;
  const isNew = side === "new" || (side === "both" && op === "add");
  return (
    <div className={["diff-side", op, isChosen && "chosen"].filter(Boolean).join(" ")}>
      {side !== "new" && <span className="line-number">{old_lineno}</span>}
      {side !== "old" && <span className="line-number">{new_lineno}</span>}
      <b>{MARKERS[op]}</b>
      <p>
        <span>
          {cutBySpans(text, isNew ? line.new_spans : line.old_spans).map(({ text, isMarked }, index) =>
            // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a line never move
            isMarked ? <mark key={index}>{text}</mark> : text,
          )}
        </span>
      </p>
    </div>
  );
}

const MARKERS: Partial<Record<string, string>> = { add: "+", del: "−" };
