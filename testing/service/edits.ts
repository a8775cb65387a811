import type { UndoEditRef } from "../../src/domain/services/client/versions.ts";
import { addVersion, type Document, type Version } from "./documents.ts";
import type { User } from "./users.ts";

/** One change that the assistant made in a text; its place in the list is its `edit_index`. */
export type Edit = { old: string; now: string };

/** What a document goes through when somebody has the assistant change its text. */
export function addEditRound(document: Document, edits: Edit[], asker: User | null) {
  const current = document.versions.at(-1);
  if (!current) throw new Error("A document without a file has nothing to edit");
  const round = document.versions.filter(({ edits }) => edits).length + 1;
  const text = edits.reduce((text, { old, now }) => text.replace(old, () => now), current.text ?? "");
  addVersion(document, current, "before_edit", asker).text = current.text;
  const version = addVersion(
    document,
    { ...current, bytes: Buffer.from(text) },
    `after_edit_round_${round}`,
    null,
  );
  return Object.assign(version, { detail: { round }, actor_kind: "ai", undoable: true, edits });
}

/** Takes edits back, all in one new version. */
export function undoEdits(document: Document, refs: UndoEditRef[], user: User) {
  const current = document.versions.at(-1);
  let text = current?.text ?? "";
  const undone: UndoEditRef[] = [];
  const skipped: (UndoEditRef & { reason: string })[] = [];
  for (const ref of refs) {
    const version = document.versions.find(({ file_version }) => file_version === ref.file_version);
    const edit = version?.edits?.[ref.edit_index];
    if (!edit) skipped.push({ ...ref, reason: "not_chainable" });
    else if (!text.includes(edit.now)) skipped.push({ ...ref, reason: "already_undone" });
    else {
      text = text.replace(edit.now, () => edit.old);
      undone.push(ref);
    }
  }
  if (!current || !undone.length) return { undone, skipped, new_version: null, reprocess: null };
  const { file_version } = addVersion(document, { ...current, bytes: Buffer.from(text) }, "after_undo", user);
  document.jobs = [{ status: "pending" }];
  return { undone, skipped, new_version: file_version, reprocess: { status: "queued" } };
}

/** Where the text before the edits has the lines that they changed. */
export function editAnchors(from: Version, to: Version) {
  const text = from.text ?? "";
  return (to.edits ?? []).flatMap(({ old }, edit_index) => {
    const start = text.indexOf(old);
    if (start < 0) return [];
    const first = text.slice(0, start).split("\n").length;
    return old.split("\n").map((_, line) => ({ edit_index, old_lineno: first + line }));
  });
}
