/*
 * Finds the document that holds a recording's transcript and either shows its text in a modal or
 * passes the server id on to the caller's opener. The row names the document by server id, while
 * versions are read by local id, so the lookup comes first. The work goes through `run`, and what
 * it throws is left to `run`. The returned `text` is the modal itself, or null, and the caller has
 * to render it.
 */
import { useState } from "react";
import type { ConferenceRecordingRow } from "../../domain/repositories/conferenceRecordings.ts";
import { VersionTextModal } from "../document/VersionTextModal.tsx";
import { useIsAwaited } from "../kit/hooks/useIsAwaited.ts";
import { callDomain, watchGroup } from "../lib/desktopBridge.ts";
import type { OpenDocumentRef } from "../nav/OpenDocumentRef.ts";
import type { ConferenceCommands } from "./useConference.ts";

export type OpenTranscript = (recording: ConferenceRecordingRow, options?: { asText?: boolean }) => void;

/** Opens what was said in a recording: the document that holds it, or at once its `text`. */
export function useTranscript({ run }: ConferenceCommands, onOpenDocumentRef: OpenDocumentRef) {
  const [shown, setShown] = useState<{ version: number; text: string } | null>(null);

  const isAwaited = useIsAwaited();

  const openConferenceTranscript: OpenTranscript = (
    { id, transcript_document_id: serverId },
    { asText = false } = {},
  ) => {
    if (serverId === null) return;
    run(`transcript ${id}`, async () => {
      const isSameGroup = watchGroup();
      const document = await callDomain("docs.findByServerId", { serverId }).catch(() => null);
      if (!document) {
        throw new Error("Стенограмма ещё загружается с сервера — попробуйте ещё раз через минуту.");
      }
      // Both requests take time, so the group is checked after each: once it has changed, nothing
      // is opened.
      if (!isSameGroup()) return;
      const current = asText ? await readCurrentText(document.id) : null;
      if (!isSameGroup()) return;
      // Asked after the waiting, not before it. If the answer is no, even a text that was read is
      // not shown: the document is opened with `activate` false.
      const activate = isAwaited();
      if (current && activate) setShown(current);
      else await onOpenDocumentRef(serverId, { sectionFrom: "conferences", expandText: asText, activate });
    });
  };

  const text = shown && <VersionTextModal {...shown} error={null} onClose={() => setShown(null)} />;
  return { openConferenceTranscript, text };
}

/** Null when the text can't be had by itself; the page of the document may still show it. */
async function readCurrentText(id: number) {
  try {
    const { items } = await callDomain("docs.versions", { id });
    const newestFirst = items.toSorted((a, b) => b.file_version - a.file_version);
    // The version marked as current wins over a higher number: with 3 marked and 4 present, 3 is
    // read. Without a mark the highest number is taken, and an empty list ends in null.
    const version = (items.find(({ is_current }) => is_current) ?? newestFirst[0])?.file_version;
    if (!version) return null;
    const { text } = await callDomain("docs.versionText", { id, version });
    return { version, text };
  } catch {
    return null;
  }
}
