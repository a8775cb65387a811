/*
 * Asks whether a document came from a video conference and, if so, shows a block with the title of
 * that conference. The title is a button if the parent can open conferences, and plain text
 * otherwise.
 */
import { useCallback } from "react";
import { Block } from "../kit/Block.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { callDomain } from "../lib/desktopBridge.ts";

export type OpenConferenceRef = (id: number, options: { title: string; activate?: boolean }) => void;

type Props = { docId: number; onOpenConferenceRef?: OpenConferenceRef };

/** The conference whose recording became this document; nothing for any other document. */
export function TranscriptSourceSection({ docId, onOpenConferenceRef }: Props) {
  // A new reader only for another `docId`, so other re-renders do not give `useLiveData` a reason
  // to ask again.
  const read = useCallback(() => callDomain("docs.transcriptSource", { id: docId }), [docId]);
  const conference = useLiveData(read).data?.conference;
  const { attach, menuNode } = useOpenInNewTab();
  // Waiting for the answer and having no conference look the same: the section takes no room. The
  // hooks above must run in either case.
  if (!conference) return null;

  const { id, serverId } = conference;
  // An empty title gives way to a number: `serverId` 12 with `id` 3 shows #12, and without a
  // `serverId` it is #3. Opening goes by `id` in both cases.
  const title = conference.title || `Видеоконференция #${serverId ?? id}`;
  return (
    <Block title="Стенограмма видеоконференции" quiet>
      {onOpenConferenceRef ? (
        <div>
          <Button
            icon="video"
            title="Открыть страницу видеоконференции"
            {...attach(
              () => onOpenConferenceRef(id, { title }),
              (options) => onOpenConferenceRef(id, { title, ...options }),
            )}
          >
            {title}
          </Button>
        </div>
      ) : (
        <p>{title}</p>
      )}
      {menuNode}
    </Block>
  );
}
