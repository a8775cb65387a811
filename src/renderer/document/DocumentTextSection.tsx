/*
 * Shows a document's text in a collapsible block, taken from the row itself where the format is
 * plain text and otherwise asked from the domain layer. Opening the block makes `isWanted` true,
 * the effect then asks, and the answer is kept in `found` together with the `updated_at` it was
 * asked under. `OpenText` picks the view from the text and the flags.
 */
import { useEffect, useState } from "react";
import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";
import { documentFormatOf, PLAIN_TEXT_DOC_FORMATS } from "../../domain/utils/documentFormat.ts";
import { Block } from "../kit/Block.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { CopyButton } from "./CopyButton.tsx";
import { TextBox } from "./TextBox.tsx";

const TextSectionFormats = "txt md csv pdf doc docx odt rtf html htm xls xlsx ppt pptx".split(" ");

/** What the server has read in the file, and which state of the document that was. */
type FoundText = { text: string; readAt: string | null; isBusy?: boolean; hasFailed?: boolean };

const NOTHING: FoundText = { text: "", readAt: null };

/** The text of a document that has one, read once somebody opens it. */
export function DocumentTextSection({ doc, autoExpand }: { doc: DocumentRow; autoExpand: boolean }) {
  const format = documentFormatOf(doc);
  const [isOpen, setIsOpen] = useState(autoExpand);
  const [found, setFound] = useState(NOTHING);
  // Content of nothing but blanks counts as none, so such a document goes to the request as well.
  const ownText = PLAIN_TEXT_DOC_FORMATS.includes(format) && doc.content?.trim() ? doc.content : "";
  const text = ownText || found.text;
  const { id, updated_at: changedAt } = doc;

  // An empty text is asked for again at each opening, another one after the document has changed.
  const isWanted = isOpen && !ownText && !(found.text.trim() && found.readAt === changedAt);
  useEffect(() => {
    if (!isWanted) return;
    // Each run of the effect has its own flag. Once the block closes or the document changes, the
    // cleanup sets it, and a late answer to the old request is dropped instead of overwriting a
    // newer one.
    let isOutdated = false;
    const take = (change: Partial<FoundText>) => {
      // `isBusy: false` stands before `change`, so an answer of either kind ends the waiting,
      // while the first call can still set it to true.
      if (!isOutdated) setFound((old) => ({ ...old, isBusy: false, ...change }));
    };
    take({ isBusy: true, hasFailed: false });
    callDomain("docs.textContent", { id }).then(
      (answer) => take({ text: answer.text, readAt: changedAt }),
      () => take({ hasFailed: true }),
    );
    return () => {
      isOutdated = true;
    };
  }, [isWanted, id, changedAt]);

  // Hooks must run in the same order at each render, so this exit comes after them.
  if (!format || !TextSectionFormats.includes(format)) return null;
  return (
    <Block
      title={format === "txt" ? "Текст документа" : "Извлечённый текст"}
      commands={
        <>
          {text.trim() && <CopyButton text={text} title="Скопировать весь текст в буфер обмена" />}
          <Button
            tone="ghost"
            small
            icon={isOpen ? "chevronUp" : "chevronDown"}
            iconSize={13}
            aria-expanded={isOpen}
            title={isOpen ? "Свернуть текст" : "Показать текст документа"}
            onClick={() => setIsOpen(!isOpen)}
          >
            {isOpen ? "Свернуть" : "Показать"}
          </Button>
        </>
      }
    >
      {isOpen && <OpenText text={text} found={found} />}
    </Block>
  );
}

function OpenText({ text, found }: { text: string; found: FoundText }) {
  // Text wins over the flags, so one that was read before stays visible while a newer one is
  // loading.
  if (text.trim()) return <TextBox text={text} />;
  if (found.isBusy) {
    return (
      <p className="note" role="status">
        Загружаем текст…
      </p>
    );
  }
  if (found.hasFailed) {
    return <ErrorLine>Не удалось загрузить текст. Проверьте интернет и попробуйте ещё раз.</ErrorLine>;
  }
  return <p className="note">Текст этого документа недоступен.</p>;
}
