/*
 * Shows the recognised lines of the first pages below an editable title. The title is a local
 * draft: typing or taking over a selection changes only that, and it reaches the caller through
 * onPick as one line. Closing also hands over a changed draft, so no way out of this modal loses
 * what was written.
 */
import { useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { Field, TextArea } from "../kit/controls/Field.tsx";
import { useCopied } from "../kit/hooks/useCopied.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { oneLine, titleFromText } from "./titleFromText.ts";
import "./FirstPagesTextModal.css";

type Props = {
  /** The lines of each page. */
  pages: string[][];
  initialTitle: string;
  /**
   * The caller closes the modal in its own handler, since picking doesn't call onClose as well.
   */
  onPick: (title: string) => void;
  onClose: () => void;
};

/** Shows how a document begins, so that its title can be taken from there. */
export function FirstPagesTextModal({ pages, initialTitle, onPick, onClose }: Props) {
  // Taken from initialTitle on mount only; a title that changes outside while this is open doesn't
  // overwrite the draft.
  const [title, setTitle] = useState(initialTitle);
  const { isCopied, copy } = useCopied(1500);
  // Pages with nothing but blank lines are left out, and the headings count what remains: of three
  // pages with an empty second, the last is headed "Страница 2 из 2".
  const written = pages.filter((lines) => lines.some((line) => line.trim()));
  // Must stay below the hooks, which React needs to be called in the same order in each render.
  if (written.length === 0) return null;
  // A field of one line would join the words at each break.
  const pick = () => onPick(oneLine(title));

  // On closing, the trimmed titles are compared: "Акт " against "Акт" counts as unchanged and just
  // closes, while "Акт 5" is picked. If a selection yields no title, the draft stays as it is.
  return (
    <ModalFrame
      title="Текст первых страниц"
      layer="upper"
      width={640}
      closeLabel="Закрыть, сохранив название"
      closeOnBackdrop={false}
      onClose={() => (title.trim() === initialTitle.trim() ? onClose() : pick())}
      actions={
        <>
          <Button
            title="Выделенный текст станет названием; без выделения — первая строка"
            // A press on the button would take the selection away.
            onPointerDown={(event) => event.preventDefault()}
            onClick={() => setTitle(titleFromText(written, String(window.getSelection())) || title)}
          >
            В название
          </Button>
          <Button
            longestLabel="Скопировать всё"
            onClick={() => copy(written.map((lines) => lines.join("\n")).join("\n\n"))}
          >
            {isCopied ? "Скопировано" : "Скопировать всё"}
          </Button>
          <Button tone="accent" onClick={pick}>
            Переименовать
          </Button>
        </>
      }
    >
      <div className="first-pages-title">
        <Field
          label="Название документа"
          hint="Выделите текст мышью и нажмите «В название» — он попадёт в поле выше. «Переименовать» применит название и закроет окно."
        >
          <TextArea
            placeholder="Название документа"
            value={title}
            onChange={({ target }) => setTitle(target.value)}
          />
        </Field>
      </div>
      {written.map((lines, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the pages stay as they are
        <section key={index} className="first-page">
          <h3>
            Страница {index + 1} из {written.length}
          </h3>
          <p>{lines.join("\n")}</p>
        </section>
      ))}
    </ModalFrame>
  );
}
