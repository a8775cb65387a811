import { Button } from "../kit/controls/Button.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import type { UploadFlow } from "./createUploadFlow.ts";
import type { UploadState } from "./uploadState.ts";

/** Offers to go on with a merge that was begun. */
export function MergeDraftBanner({ flow, state }: { flow: UploadFlow; state: UploadState }) {
  const { draft, step, isSending } = state;
  if (!draft || step !== "none" || isSending) return null;
  return (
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
            onClick={flow.dropDraft}
          >
            Удалить черновик
          </Button>
        </>
      }
    >
      Незаконченное объединение: {draft.items.length} стр., «{draft.title || "без названия"}».
    </Notice>
  );
}
