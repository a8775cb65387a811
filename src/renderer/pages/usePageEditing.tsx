import { useState } from "react";
import type { MergePageItem } from "../../domain/services/documents/PagePreviews.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain, pickFiles } from "../lib/desktopBridge.ts";
import { type PageEditPlan, PageEditWizard } from "./PageEditWizard.tsx";
import { layOut } from "./pageList.ts";

export type PageNote = { text: string; isError?: boolean };

type Props = {
  /** The local id of a PDF that is on the server. */
  id: number;
  /** Hears what is being done and what came of it; null takes the last word back. */
  onNote: (note: PageNote | null) => void;
  /** The document has another file now. */
  onReplaced: () => void;
};

type Preview = { existingCount: number; pages: MergePageItem[]; docTitle: string };

/** Changes a document page by page. `wizard` has to stand somewhere on the screen. */
export function usePageEditing({ id, onNote, onReplaced }: Props) {
  const [plan, setPlan] = useState<PageEditPlan | null>(null);
  const [isPreparing, setIsPreparing] = useState(false);

  async function prepare(mode: PageEditPlan["mode"], preview: Promise<Preview>, nothingFound: string) {
    setIsPreparing(true);
    onNote({ text: "Готовим страницы…" });
    try {
      const { existingCount, pages, docTitle: title } = await preview;
      // Only a new page is called by its file.
      const list = layOut(mode === "edit" ? pages.map((page) => ({ ...page, name: "" })) : pages);
      if (list.pages.length > 0) setPlan({ mode, existingCount, title, ...list });
      onNote(list.pages.length > 0 ? null : { text: nothingFound, isError: true });
    } catch (error) {
      onNote({ text: errorMessage(error), isError: true });
    }
    setIsPreparing(false);
  }

  return {
    isPreparing,

    /** Lets the user choose files whose pages are to follow those of the document. */
    async addPages() {
      const files = await pickFiles();
      if (files.length === 0) return;
      await prepare(
        "append",
        callDomain("docs.replacePreview", { id, files }),
        "Не подошло ни одного файла — для добавления страниц нужны PNG, JPG или PDF",
      );
    },

    /** Answers when the pages are laid out, or it is known why they can't be. */
    editPages: () =>
      prepare("edit", callDomain("docs.editPagesPreview", { id }), "Не удалось получить страницы документа"),

    wizard: plan && (
      <PageEditWizard
        id={id}
        plan={plan}
        onClose={() => setPlan(null)}
        onReplaced={(text) => {
          setPlan(null);
          onNote({ text });
          onReplaced();
        }}
      />
    ),
  };
}
