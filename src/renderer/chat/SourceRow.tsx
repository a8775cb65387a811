/*
 * Shows one source as a short quote that unfolds into its whole text, with buttons to open and
 * share it. The fields are looked up under several names, as sources differ in shape. Unfolding
 * switches the view at once and, if the whole text is not at hand, starts fetching the document's
 * pieces, in which findFullText looks for this quote. Until that succeeds the quote stays in view.
 */
import { useState } from "react";
import type { AnswerSource } from "../../domain/utils/chat.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { readDocumentChunks } from "../document/readDocumentChunks.ts";
import { Button } from "../kit/controls/Button.tsx";
import { useCopied } from "../kit/hooks/useCopied.ts";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { relevanceOf, textIn, valueIn } from "../lib/serverRecord.ts";
import type { OpenDocumentRef } from "../nav/OpenDocumentRef.ts";
import { findFullText } from "./findFullText.ts";
import "./FragmentsScreen.css";

type Props = {
  source: AnswerSource;
  /** Its place among the sources, from 1. */
  place: number;
  onOpenDocumentRef?: OpenDocumentRef;
};

/** From this length on a fragment is worth unfolding. */
const FRAGMENT_SNIPPET_LIMIT = 220;

/** A source of an answer. Its whole text is fetched when somebody wants to read it. */
export function SourceRow({ source, place, onOpenDocumentRef }: Props) {
  const [isExpanded, setIsExpanded] = useState(false);
  const [isFetching, setIsFetching] = useState(false);
  // Empty until a fetch has brought the text. The source's own full_content is used in the
  // meantime.
  const [fetched, setFetched] = useState("");
  const { isCopied, copy } = useCopied();
  const { attach, menuNode } = useOpenInNewTab();

  const title = textIn(source, "title", "name", "filename");
  const address = textIn(source, "url", "link");
  // Only an address that begins with http: or https:, in capitals or not, is shown and opened.
  // Anything else gives null, and the line and its button are left out.
  const link = /^https?:/i.test(address) ? address : null;
  const id = valueIn(source, "id", "document_id", "chunk_id");
  // A document_id that is missing or 0 gives null, which rules out both the fetching and the
  // button that opens the document.
  const documentId = source.document_id ? Number(source.document_id) : null;

  const quote = textIn(source, "snippet", "content", "text", "body");
  const whole = fetched || textIn(source, "full_content");
  // Unfolded without a whole text, as during a fetch or after a failed one, this is still the
  // quote. Sharing takes the same text that is seen.
  const shown = (isExpanded && whole) || quote;
  const canBeFetched = documentId !== null && !whole;
  // Without a document, 220 characters cannot be unfolded and 221 can. The first condition keeps
  // the button alive for folding back: if the fetched text has just 100 characters, the other two
  // no longer hold.
  const isExpandable =
    isExpanded || canBeFetched || Math.max(whole.length, quote.length) > FRAGMENT_SNIPPET_LIMIT;

  async function fetchWhole(documentId: number) {
    setIsFetching(true);
    try {
      // An empty result here leaves the whole text missing, so a later unfolding fetches again.
      setFetched(findFullText(source, quote, await readDocumentChunks(documentId)));
    } catch (error) {
      // The quote can still be read, and the next unfolding tries again.
      console.warn("[FragmentsScreen] fetchFullChunk failed:", errorMessage(error));
    } finally {
      setIsFetching(false);
    }
  }

  function toggle() {
    setIsExpanded(!isExpanded);
    // The state still has its value from before the click, so this is the unfolding. Folding and
    // unfolding during a fetch does not start a second one.
    if (!isExpanded && canBeFetched && !isFetching) fetchWhole(documentId);
  }

  // Where the system can share, its window opens and the button keeps its label. Elsewhere the
  // text is copied, and the button says so for a while.
  function share(text: string) {
    // Whoever closes the system's own window has changed his mind.
    if (navigator.share) navigator.share({ text }).catch(() => {});
    else copy(text);
  }

  return (
    <li>
      <p className="note tabular">
        {[`#${valueIn(source, "rank") ?? place}`, relevanceOf(source), id !== null && `ID: ${id}`]
          .filter(Boolean)
          .join(" · ")}
      </p>
      {title && <b>{title}</b>}
      <button type="button" className="source-quote" disabled={!isExpandable} onClick={toggle}>
        <span className={isExpanded ? "fragment-text" : "fragment-text cut"}>{shown}</span>
        {isExpandable && (
          <span className="note">
            {isFetching ? "Загружаем полный текст…" : isExpanded ? "▲ Свернуть" : "▼ Показать полностью"}
          </span>
        )}
      </button>
      {link && <span className="note ellipsis">{link}</span>}
      <div className="fragment-commands">
        {link && (
          <Button tone="ghost" small icon="externalLink" onClick={() => window.open(link)}>
            Открыть
          </Button>
        )}
        {documentId !== null && onOpenDocumentRef && (
          <Button
            tone="ghost"
            small
            icon="fileText"
            title={title ? `Открыть документ «${title}» в новой вкладке` : "Открыть документ в новой вкладке"}
            {...attach(
              () => onOpenDocumentRef(documentId, { title, activate: true }),
              (options) => onOpenDocumentRef(documentId, { title, ...options }),
            )}
          >
            Открыть документ
          </Button>
        )}
        <Button
          longestLabel="Скопировано"
          tone="ghost"
          small
          icon={isCopied ? "check" : "share2"}
          onClick={() => share([title, shown].filter(Boolean).join("\n"))}
        >
          {isCopied ? "Скопировано" : "Поделиться"}
        </Button>
      </div>
      {menuNode}
    </li>
  );
}
