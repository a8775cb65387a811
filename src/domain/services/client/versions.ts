import type { Request } from "./groupRequests.ts";
import { path } from "./paths.ts";
import { requireArgument } from "./requireArgument.ts";

type Id = number | string;

export type DocumentVersion = {
  file_version: number;
  /** Why it arose, such as "before_restore" or "after_edit_round…". */
  reason: string;
  /** Which round of edits it was, or which version came back. */
  detail: { round?: number; restored_to_version?: number } | null;
  filename: string;
  filesize: number;
  content_hash: string;
  created: string;
  actor: { id: number; name: string } | null;
  actor_kind: "ai" | "user";
  is_current: boolean;
  dialog_id: number | null;
  /** Whether the edits of this round can be undone one by one. */
  undoable: boolean;
  /** Why they cannot, such as "chain_gap". */
  undo_block_reason?: string | null;
};

export type VersionDiffResult = {
  from_version: number;
  to_version: number;
  hunks: { header: string; lines: DiffLine[] }[];
  added: number;
  removed: number;
  truncated: boolean;
  /** Set when the files cannot be compared. */
  unavailable_reason: string | null;
  /** Where the earlier version has lines that an edit of the assistant changed. */
  edit_anchors?: { edit_index?: number | null; old_lineno?: number | null }[] | null;
};

export type DiffLine = {
  op: "add" | "del" | "ctx";
  text: string;
  old_lineno?: number | null;
  new_lineno?: number | null;
  old_spans?: WordSpan[] | null;
  new_spans?: WordSpan[] | null;
};

/** Counts characters, so that a letter outside the basic plane is one. */
export type WordSpan = { start: number; length: number };

/** One edit of a round that the assistant made. */
export type UndoEditRef = { file_version: number; edit_index: number };

export type UndoEditsResult = {
  undone: UndoEditRef[];
  skipped: (UndoEditRef & { reason: string })[];
  new_version: number | null;
  reprocess: unknown;
};

/** The server makes the comparison while the request waits. */
const DIFF_TIMEOUT_MS = 60_000;

/** The history of a document's file. */
export function versionCalls(request: Request) {
  return {
    async getDocumentVersions(id: Id) {
      requireArgument(id, "serverId");
      const address = path`/api/documents/${id}/versions`;
      return await request<{ items: DocumentVersion[]; total: number }>("GET", address);
    },

    async getDocumentVersionDiff(id: Id, from: number, to: number) {
      requireArgument(id, "serverId");
      requireArgument(from && to, "from/to");
      const address = path`/api/documents/${id}/versions/${from}/diff/${to}`;
      return await request<VersionDiffResult>("GET", address, { timeoutMs: DIFF_TIMEOUT_MS });
    },

    /** Adds new versions for the return, so the history stays whole. */
    async restoreDocumentVersion(id: Id, version: number) {
      requireArgument(id, "serverId");
      requireArgument(version, "version");
      const body = { scope: "version", version };
      return await request<unknown>("POST", path`/api/documents/${id}/restore`, { body });
    },

    async undoDocumentEdits(id: Id, refs: UndoEditRef[]) {
      requireArgument(id, "serverId");
      requireArgument(refs?.length, "refs");
      const address = path`/api/documents/${id}/versions/undo-edits`;
      return await request<UndoEditsResult>("POST", address, { body: { refs } });
    },

    async deleteDocumentVersion(id: Id, fileVersion: number) {
      requireArgument(id, "serverId");
      requireArgument(fileVersion, "fileVersion");
      const address = path`/api/documents/${id}/versions/${fileVersion}`;
      return await request<{ deleted: number; remaining: number }>("DELETE", address);
    },
  };
}
