import { useEffect, useEffectEvent } from "react";
import { parsePushPayload } from "../../domain/utils/parsePushPayload.ts";
import { useEvery } from "../kit/hooks/useEvery.ts";
import { onPushEvent } from "../lib/desktopBridge.ts";

type Watch = {
  /** None for a document that is only here. */
  serverId: number | null;
  group: string | null;
  /** The server is still at work on it: it is worth asking again and again. */
  isInWork: boolean;
  /** The last answer of the server; the time until the next question counts from it. */
  answer: unknown;
  onPoll: () => void;
  /** The service says that the document has changed. */
  onPush: () => void;
};

const POLL_MS = 15_000;

/** Tells when there may be something new about a document. */
export function useDocumentNews({ serverId, group, isInWork, answer, onPoll, onPush }: Watch) {
  useEvery(isInWork ? POLL_MS : null, onPoll, answer);

  const takePush = useEffectEvent((body: unknown) => {
    const push = parsePushPayload(body);
    if (push?.category !== "documents") return;
    const isOtherGroup = push.group && group && push.group !== group;
    // One that names no document may be about any.
    const isOtherDocument = push.documentId !== null && Number(push.documentId) !== serverId;
    if (!isOtherGroup && !isOtherDocument) onPush();
  });
  const isOnServer = serverId !== null;
  useEffect(() => {
    if (!isOnServer) return;
    return onPushEvent(({ kind, body }) => {
      if (kind === "message") takePush(body);
    });
  }, [isOnServer]);
}
