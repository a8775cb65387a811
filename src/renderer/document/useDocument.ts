import { useCallback, useEffect, useState } from "react";
import { useLiveData } from "../kit/useLiveData.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";

type KnownDocument = Pick<Answer<"docs.get">, "doc" | "tags">;

/**
 * A document as it is on this computer, at once, and then as the server has it. `doc` is undefined until the first answer
 * and null when there is none. `answer` is new after every answer of the server.
 */
export function useDocument(id: number) {
  // Both ways end with the row as it was then, so the last one to answer is right.
  const [known, setKnown] = useState<Partial<KnownDocument>>({});
  const readHere = useCallback(
    async () => setKnown(await callDomain("docs.get", { id, refresh: false })),
    [id],
  );
  const askServer = useCallback(async () => {
    const { doc, tags, ...state } = await callDomain("docs.get", { id });
    setKnown({ doc, tags });
    return { ...state, hasText: Boolean(doc?.content) };
  }, [id]);
  const here = useLiveData(readHere, "docs-updated");
  const server = useLiveData(askServer);

  const [reloadHere, reloadServer] = [here.reload, server.reload];
  const reload = useCallback(async () => {
    await Promise.all([reloadHere(), reloadServer()]);
  }, [reloadHere, reloadServer]);

  // What was read in a file goes when there may be a newer one, and an open card has to show what that says.
  const hasLostText = Boolean(server.data?.hasText && known.doc && !known.doc.content);
  useEffect(() => {
    if (hasLostText) reloadServer();
  }, [hasLostText, reloadServer]);

  return {
    doc: known.doc,
    tags: known.tags ?? [],
    graphError: server.data?.graphError ?? null,
    gavPending: server.data?.gavPending ?? false,
    answer: server.data,
    error: here.error ?? server.error,
    reload,
  };
}
