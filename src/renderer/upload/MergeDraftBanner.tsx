/*
 * Shows a notice about a kept, unfinished merge, with one button to resume it and one to delete
 * it. The outer component decides from the upload state whether there is anything to offer; the
 * inner one words the offer and asks before deleting.
 */
import type { MergeDraft } from "../../main-domain/mergeDraftCommands.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import type { UploadFlow } from "./createUploadFlow.ts";
import type { UploadState } from "./uploadState.ts";
import "./MergeDraftBanner.css";

/** Offers to go on with a merge that was begun. */
export function MergeDraftBanner({ flow, state }: { flow: UploadFlow; state: UploadState }) {
  const { draft, step, isSending } = state;
  // Appears only while no upload step is open and nothing is being sent, so it never competes with
  // a dialog of the same flow. The inner component, and with it an open question, unmounts as soon
  // as this stops holding.
  return draft && step === "none" && !isSending && <DraftOffer {...{ flow, draft }} />;
}

function DraftOffer({ flow, draft }: { flow: UploadFlow; draft: MergeDraft }) {
  const { ask, question } = useQuestion();
  const title = draft.title || "без названия";
  // The no-break space keeps the number and its unit on one line, as in "12 стр."
  const pageCount = `${draft.items.length}\u00a0стр.`;

  const askToDrop = () =>
    ask({
      title: "Удалить черновик?",
      text: `Незаконченное объединение «${title}» (${pageCount}) пропадёт навсегда. Сами файлы останутся на компьютере.`,
      // Runs only on confirmation. Being async, it gives the question a promise, and an exception
      // from dropDraft would become a rejection.
      act: async () => flow.dropDraft(),
    });

  return (
    <>
      <Notice
        icon="layers"
        action={
          <>
            <Button small onClick={flow.resume}>
              Продолжить
            </Button>
            <Button
              small
              tone="ghost"
              title="Незаконченное объединение пропадёт навсегда"
              onClick={askToDrop}
            >
              Удалить черновик
            </Button>
          </>
        }
      >
        Незаконченное объединение: {pageCount}, <span className="merge-draft-title ellipsis">«{title}».</span>
      </Notice>
      {question}
    </>
  );
}
