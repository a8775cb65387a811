/*
 * Splits a question into plain text and document references, and draws the references as buttons.
 * A plain click opens the document in an active tab, and useOpenInNewTab supplies the options for
 * the other ways of opening.
 */
import { splitDocumentRefs } from "../documents/documentRef.ts";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import type { OpenDocumentRef } from "../nav/OpenDocumentRef.ts";

type Props = { text: string; onOpenDocumentRef: OpenDocumentRef };

/** What the user has asked, with links to the documents that he names. */
export function QuestionText({ text, onOpenDocumentRef }: Props) {
  const { attach, menuNode } = useOpenInNewTab();
  // Most work is spared for a text without this exact opening, which is returned unchanged. The
  // hook stands above it because hooks must run in the same order on every render.
  if (!text.includes("(документ ")) return text;
  return (
    <>
      {splitDocumentRefs(text).map((part, index) =>
        part.type === "text" ? (
          part.text
        ) : (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: one document can be named twice
            key={index}
            type="button"
            className="document-link"
            title={`Открыть документ (id ${part.id} в группе) в новой вкладке`}
            {...attach(
              () => onOpenDocumentRef(part.id, { title: part.title, activate: true }),
              (options) => onOpenDocumentRef(part.id, { title: part.title, ...options }),
            )}
          >
            {[part.title, part.label].filter(Boolean).join(" ")}
          </button>
        ),
      )}
      {menuNode}
    </>
  );
}
