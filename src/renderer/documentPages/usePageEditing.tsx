import { useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain, pickFiles } from "../lib/desktopBridge.ts";
import type { Note } from "../lib/Note.ts";
import { type PageEditPlan, PageEditWizard } from "./PageEditWizard.tsx";
import { layOut } from "./pageList.ts";

type Props = {
  /** The local id of a PDF that is on the server. */
  id: number;
  /** Hears what is being done and what came of it; null takes the last word back. */
  onNote: (note: Note | null) => void;
  /** The pages are about to be shown. */
  onOpen: () => void;
  /** The document has another file now. */
  onReplaced: () => void;
};

/** Changes a document page by page. `wizard` has to stand somewhere on the screen. */
export function usePageEditing({ id, onNote, onOpen, onReplaced }: Props) {
  const [plan, setPlan] = useState<PageEditPlan | null>(null);
  const [isPreparing, setIsPreparing] = useState(false);

  async function prepare(readPlan: (id: number) => Promise<PageEditPlan | null>) {
    if (isPreparing) return;
    setIsPreparing(true);
    onNote({ text: "Готовим страницы…" });
    try {
      const plan = await readPlan(id);
      setPlan(plan);
      if (plan) onOpen();
      onNote(null);
    } catch (error) {
      onNote({ text: errorMessage(error), isError: true });
    }
    setIsPreparing(false);
  }

  return {
    isPreparing,
    addPages: () => prepare(chooseNewPages),
    editPages: () => prepare(readAllPages),

    wizard: plan && (
      <PageEditWizard
        id={id}
        plan={plan}
        onClose={() => setPlan(null)}
        onOutdated={onReplaced}
        onReplaced={(text) => {
          setPlan(null);
          onNote({ text });
          onReplaced();
        }}
      />
    ),
  };
}

/** The pages of files that the user chooses, which are to follow those of the document. */
async function chooseNewPages(id: number): Promise<PageEditPlan | null> {
  const files = await pickFiles();
  if (files.length === 0) return null;
  const { existingCount, pages, docTitle: title } = await callDomain("docs.replacePreview", { id, files });
  const list = layOut(pages);
  if (list.pages.length === 0) {
    throw new Error("Не подошло ни одного файла — для добавления страниц нужны PNG, JPG или PDF");
  }
  return { mode: "append", existingCount, title, ...list };
}

async function readAllPages(id: number): Promise<PageEditPlan> {
  const { existingCount, pages, docTitle: title } = await callDomain("docs.editPagesPreview", { id });
  if (pages.length === 0) throw new Error("Не удалось получить страницы документа");
  // Only a new page is called by its file.
  return { mode: "edit", existingCount, title, ...layOut(pages.map((page) => ({ ...page, name: "" }))) };
}
