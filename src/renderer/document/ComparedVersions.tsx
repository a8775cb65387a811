/*
 * Loads the comparison of two versions of a document and feeds it to the diff modal, which gets
 * null until there is data. Undoing edits goes to the same document, and what follows an undo is
 * left to the caller.
 */
import { useCallback } from "react";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { type AfterUndo, VersionDiffModal } from "./VersionDiffModal.tsx";

type Props = { docId: number; from: number; to: number; onClose: () => void; onAfterUndo: AfterUndo };

/** Has the server compare two versions, and shows what it found. */
export function ComparedVersions({ docId, from, to, onClose, onAfterUndo }: Props) {
  // Keeps its identity until the document or a version changes, so a mere render doesn't give
  // `useLiveData` a new reader.
  const read = useCallback(() => callDomain("docs.versionDiff", { id: docId, from, to }), [docId, from, to]);
  const { data = null, error } = useLiveData(read);
  return (
    <VersionDiffModal
      fromVersion={from}
      toVersion={to}
      diff={data}
      error={error}
      onClose={onClose}
      onUndoEdits={(refs) => callDomain("docs.undoEdits", { id: docId, refs })}
      onAfterUndo={onAfterUndo}
    />
  );
}
