/*
 * Draws the comparison of two versions and lets chosen edits be taken back. The caller supplies
 * the diff and the server call; `useUndo` holds the choice, the progress and the message, which
 * the marks in the hunks and `UndoBar` share. `anchorsOf` decides whether there is anything to
 * choose: without anchors, marks and bar are both absent. After an undo that took back at least
 * one edit, `onAfterUndo` tells the caller, who may then replace this comparison.
 */
import { useState } from "react";
import type {
  UndoEditRef,
  UndoEditsResult,
  VersionDiffResult,
} from "../../domain/services/client/versions.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { useModalSizing } from "../kit/useModalSizing.ts";
import { DiffHunk } from "./DiffHunk.tsx";
import { undoSkipReasonLabel, versionActionErrorText } from "./versionTexts.ts";
import "./VersionDiffModal.css";

/**
 * Called only if at least one edit was undone. `newVersion` is null if the answer named no
 * version.
 */
export type AfterUndo = (
  fromVersion: number,
  newVersion: number | null,
  counts: { undone: number; skipped: number },
) => void;

type Props = {
  fromVersion: number;
  toVersion: number;
  /** Null while the server compares. */
  diff: VersionDiffResult | null;
  /**
   * An error ends the loading view even though `diff` is still null.
   */
  error: string | null;
  onClose: () => void;
  onUndoEdits: (refs: UndoEditRef[]) => Promise<UndoEditsResult>;
  onAfterUndo: AfterUndo;
};

const VIEWS = [
  { value: "inline", label: "Одна колонка" },
  { value: "split", label: "Две колонки" },
] as const;

const LEAST_SIZE = { width: 420, height: 300 };

/** What changed between two versions of a text. Single edits of the assistant can be taken back here. */
export function VersionDiffModal({ fromVersion, toVersion, diff, error, onClose, ...props }: Props) {
  const [view, setView] = useState<"inline" | "split">("split");
  const sizing = useModalSizing(LEAST_SIZE);
  const undo = useUndo({ fromVersion, toVersion, ...props });

  // An answer with an `unavailable_reason` has nothing to draw, so statistics, hunks and marks are
  // all skipped for it.
  const isComparable = diff !== null && !diff.unavailable_reason;
  const anchors = isComparable ? anchorsOf(diff) : null;
  // An empty map counts as no anchors: `marks` is null then, and the frame gets no bar.
  const marks = anchors?.size
    ? { anchors, chosen: undo.chosen, isDisabled: undo.isApplying, onToggle: undo.toggle }
    : null;
  const maximizeLabel = sizing.isMaximized ? "Вернуть исходный размер" : "Развернуть на весь экран";

  return (
    <ModalFrame
      title={`Изменения v${fromVersion} → v${toVersion}`}
      label="Сравнение версий"
      width={860}
      grows
      sizing={sizing}
      closeOnEscape={false}
      closeOnBackdrop={false}
      onClose={onClose}
      tools={
        <>
          <Segments label="Вид сравнения" options={VIEWS} value={view} onChange={setView} />
          <IconButton
            icon={sizing.isMaximized ? "minimize2" : "maximize2"}
            label={maximizeLabel}
            title={`${maximizeLabel} (двойной клик по шапке)`}
            onClick={sizing.toggleMaximized}
          />
        </>
      }
      aside={
        isComparable && (
          <span className="diff-stats">
            +{diff.added ?? 0} −{diff.removed ?? 0}
          </span>
        )
      }
      actions={marks && <UndoBar {...undo} />}
    >
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: from here the keyboard scrolls the text */}
      <div tabIndex={0}>
        {error !== null && <ErrorLine>{error}</ErrorLine>}
        {diff === null && error === null && <Loading rows={6} rowHeight={32} />}
        {diff?.unavailable_reason && <p>Текст этой версии недоступен для сравнения.</p>}
        {isComparable && diff.truncated && <p className="note">Текст сокращён — показана часть изменений.</p>}
        {isComparable && diff.hunks.length === 0 && <p>Тексты этих версий совпадают.</p>}
        {isComparable &&
          diff.hunks.map((hunk, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the places of a comparison never move
            <DiffHunk key={index} {...hunk} isSplit={view === "split"} marks={marks} />
          ))}
      </div>
    </ModalFrame>
  );
}

type Undo = ReturnType<typeof useUndo>;

/** Which edits are to be taken back, and how that went. */
function useUndo({
  fromVersion,
  toVersion,
  onUndoEdits,
  onAfterUndo,
}: Pick<Props, "fromVersion" | "toVersion" | "onUndoEdits" | "onAfterUndo">) {
  // Edit indexes in the order they were chosen. There are no duplicates, since `toggle` removes an
  // index that is already there.
  const [chosen, setChosen] = useState<number[]>([]);
  const [isApplying, setIsApplying] = useState(false);
  const [message, setMessage] = useState<string | null>(null);

  async function apply() {
    setIsApplying(true);
    setMessage(null);
    try {
      // Every edit is looked up in the version compared to, not the one compared from. With v2 →
      // v3 and `[4, 1]` chosen, the refs are edit 4 of version 3 and edit 1 of version 3.
      const refs = chosen.map((edit_index) => ({ file_version: toVersion, edit_index }));
      const { undone, skipped, new_version } = await onUndoEdits(refs);
      // A partial success counts as success: two edits undone and one skipped reports both counts.
      // With none undone, the comparison and the choice stay, and a message explains why.
      if (undone?.length) {
        onAfterUndo(fromVersion, new_version ?? null, {
          undone: undone.length,
          skipped: skipped?.length ?? 0,
        });
      } else {
        // Only the first skipped edit gives its reason. If none was named, `filter(Boolean)` drops
        // the gap and the message is its first sentence alone.
        const reason = skipped?.[0] && sentence(undoSkipReasonLabel(skipped[0].reason));
        setMessage(["Правки не убраны.", reason].filter(Boolean).join(" "));
      }
    } catch (error) {
      setMessage(versionActionErrorText(error));
    }
    // The `catch` above swallows the error, so this line is reached after a failure too and the
    // buttons come back.
    setIsApplying(false);
  }

  return {
    chosen,
    isApplying,
    message,
    apply,
    // Works on the latest list instead of the one from the last render, so two quick clicks do not
    // undo each other.
    toggle: (edit: number) =>
      setChosen((old) => (old.includes(edit) ? old.filter((other) => other !== edit) : [...old, edit])),
    clear: () => setChosen([]),
    dropMessage: () => setMessage(null),
  };
}

function UndoBar({ chosen, isApplying, message, apply, clear, dropMessage }: Undo) {
  // A message takes the place of the count and the buttons until it is dismissed. The choice is
  // not cleared, so the bar returns with it afterwards.
  if (message !== null) {
    return (
      <>
        <span className="undo-message" role="alert">
          {message}
        </span>
        <IconButton icon="x" label="Закрыть подсказку" onClick={dropMessage} />
      </>
    );
  }
  if (chosen.length === 0) return null;
  return (
    <>
      <span className="undo-count">Выбрано правок: {chosen.length}</span>
      <Button tone="ghost" disabled={isApplying} onClick={clear}>
        Снять всё
      </Button>
      <Button tone="accent" busy={isApplying} busyLabel="Убираем…" onClick={apply}>
        Убрать выбранные правки
      </Button>
    </>
  );
}

/** By old line; of several edits of one line the first counts. */
function anchorsOf({ edit_anchors }: VersionDiffResult) {
  const anchors = new Map<number, number>();
  for (const { edit_index, old_lineno } of edit_anchors ?? []) {
    // An anchor that lacks either number cannot be tied to a line, and is left out.
    if (typeof edit_index !== "number" || typeof old_lineno !== "number") continue;
    anchors.set(old_lineno, Math.min(edit_index, anchors.get(old_lineno) ?? edit_index));
  }
  return anchors;
}

/**
 * Adds the capital and the full stop: "already undone" becomes "Already undone." The phrase must
 * therefore come without a full stop of its own.
 */
const sentence = (phrase: string) => `${phrase.charAt(0).toUpperCase()}${phrase.slice(1)}.`;
