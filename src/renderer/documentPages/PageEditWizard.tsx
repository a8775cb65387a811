/*
 * Holds the working copy of a document's pages while the user moves, turns, removes or adds some,
 * then asks for a new file built from them. The plan gives the starting state; moves, turns and
 * removals go through `setPages`, while added files are joined to the list by `addFiles`.
 * Confirming first puts a question, and `replaceFile` runs only after consent. Success leaves
 * through `onReplaced`; a refusal is thrown inside `run`, and the pages stay as laid out.
 */
import { useEffect, useState } from "react";
import { failureText } from "../../domain/utils/humanizeError.ts";
import { useCommands } from "../kit/hooks/useCommands.ts";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { callDomain, pickFiles } from "../lib/desktopBridge.ts";
import { createPagePictures } from "./createPagePictures.ts";
import { DocumentMergeModal } from "./DocumentMergeModal.tsx";
import { joinLists, layOut, movePage, type PageList, turnPage, wantedPages } from "./pageList.ts";

/**
 * In "edit" mode `pages` starts as the whole document, in "append" mode as the new pages alone, so
 * the length of the list means something different in each.
 */
export type PageEditPlan = PageList & {
  /** New pages after those of the document, or all of them anew. */
  mode: "append" | "edit";
  /** The pages that the document has now. */
  existingCount: number;
  title: string;
};

type Props = {
  id: number;
  plan: PageEditPlan;
  onClose: () => void;
  onReplaced: (note: string) => void;
  /** The document has other pages than the plan says. */
  onOutdated: () => void;
};

/** Lays out pages of a document that is on the server, and gives it a new file of what becomes of them. */
export function PageEditWizard({ id, plan, onClose, onReplaced, onOutdated }: Props) {
  const { mode, title } = plan;
  // A refused replacement can correct this number, and the next try has to send the corrected one.
  const [existingCount, setExistingCount] = useState(plan.existingCount);
  // Read from the plan at mounting only; another plan given to a mounted wizard would not change
  // the list.
  const [list, setList] = useState<PageList>(plan);
  const { ask, question } = useQuestion();
  // Passed uncalled, so that a rerender keeps the same pictures and their open files.
  const [pictures] = useState(createPagePictures);
  useEffect(() => pictures.forget, [pictures]);

  const { pages, leftOut } = list;
  const count = pages.length;
  // Compares with the plan, not with the last step: a page moved away and back, or turned four
  // times, counts as unchanged, and closing then asks nothing.
  const isEdited = describeOrder(pages) !== describeOrder(plan.pages);
  const { running, error, run, forgetError } = useCommands<"replace" | "add">();

  function setPages(changed: PageList["pages"]) {
    // It may name a page, which may be another now.
    forgetError();
    setList({ pages: changed, leftOut });
  }

  async function replaceFile() {
    const command = mode === "edit" ? "docs.replaceFilePages" : "docs.replaceFile";
    // The count goes along as what this wizard believes the document to have.
    const answer = await callDomain(command, { id, items: wantedPages(pages), existingCount });
    if (!answer.ok) {
      // A refusal that names a count means that the document has changed meanwhile. It is kept for
      // the texts and the next try before the error is thrown.
      if (answer.existingCount !== undefined) {
        setExistingCount(answer.existingCount);
        onOutdated();
      }
      throw new Error(failureText(answer.error));
    }
    const next =
      mode === "edit" ? "Прежний вариант — в «Истории версий»." : "ИИ обрабатывает документ в фоне.";
    onReplaced(`Страниц стало ${answer.pages}. ${next}`);
  }

  async function addFiles() {
    const files = await pickFiles();
    if (files.length === 0) return;
    const added = layOut(await callDomain("docs.previewMerge", { files }));
    // Works on the newest list, since pages may have been moved or removed while the files were
    // chosen and read.
    setList((old) => joinLists(old, added));
  }

  function removePage(index: number) {
    if (count > 1) setPages(pages.toSpliced(index, 1));
    // A document can't be left without pages; with no new ones there is nothing to add.
    else if (mode === "append") onClose();
  }

  // With 5 pages in the document, removing 2 in "edit" mode announces 3 (was 5); adding 2 in
  // "append" mode announces 5 + 2 = 7.
  const replacement =
    mode === "edit"
      ? {
          title: "Собрать файл заново?",
          text: `Файл документа будет собран заново из оставшихся страниц: станет ${count} (было ${existingCount}). Текущий вариант сохранится в истории версий — его можно будет вернуть; индексирование в графе запустится заново.`,
          confirmLabel: "Собрать заново",
        }
      : {
          title: "Заменить файл документа?",
          text: `Было страниц: ${existingCount}. Станет: ${existingCount + count}. Файл документа будет заменён, история версий сохранится; индексирование в графе запустится заново.`,
          confirmLabel: "Заменить файл",
        };

  const askToClose = () =>
    ask({
      title: "Закрыть без сохранения?",
      text: "Изменения страниц пропадут, документ останется прежним.",
      confirmLabel: "Закрыть",
      act: async () => onClose(),
    });

  return (
    <>
      <DocumentMergeModal
        {...{ pages, leftOut, pictures }}
        headerTitle={mode === "edit" ? "Страницы документа" : "Добавить страницы к документу"}
        confirmLabel={
          mode === "edit" ? `Собрать заново (${count} стр.)` : `Добавить страницы (${count} новых)`
        }
        busy={running.has("replace")}
        addingFiles={running.has("add")}
        error={error}
        onReorder={(from, to) => setPages(movePage(pages, from, to))}
        onRotate={(index) => setPages(turnPage(pages, index))}
        onRemove={removePage}
        onAddFiles={() => run("add", addFiles)}
        onConfirm={() => ask({ ...replacement, tone: "accent", act: () => run("replace", replaceFile) })}
        onCancel={isEdited ? askToClose : onClose}
      >
        <p className="pages-of">{title || "Документ"}</p>
      </DocumentMergeModal>
      {question}
    </>
  );
}

/**
 * A page without a rotation reads as 0, the same as one turned from 270 by another 90, since
 * `turnPage` takes the sum modulo 360.
 */
const describeOrder = (pages: PageList["pages"]) =>
  pages.map(({ key, rotation = 0 }) => `${key} ${rotation}`).join();
