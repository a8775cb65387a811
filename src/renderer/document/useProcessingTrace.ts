import { useCallback, useState } from "react";
import type { DocumentTrace } from "../../domain/services/client/documents.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain } from "../lib/desktopBridge.ts";

type Trace = { isBusy?: boolean; message?: string; data?: DocumentTrace };

export type ProcessingTrace = ReturnType<typeof useProcessingTrace>;

/** How the server has processed a document, read when somebody wants to know. */
export function useProcessingTrace(id: number) {
  const [isOpen, setIsOpen] = useState(false);
  const [trace, setTrace] = useState<Trace>({});

  /** Keeps what is known when nothing better comes. */
  const reload = useCallback(async () => {
    const answer = await callDomain("docs.trace", { id }).catch((error) => {
      console.warn("[DocumentDetailScreen] trace load failed:", errorMessage(error));
      return null;
    });
    setTrace(({ data }) => {
      if (answer && !("notFound" in answer)) return { data: answer };
      if (data) return { data };
      return {
        message: answer
          ? "Подробностей обработки нет — возможно, документ обрабатывался давно."
          : "Не удалось загрузить подробности. Проверьте связь и попробуйте ещё раз.",
      };
    });
  }, [id]);

  function toggle() {
    setIsOpen(!isOpen);
    if (isOpen || trace.isBusy) return;
    // The document may have been processed again since.
    setTrace(({ data }) => (data ? { data } : { isBusy: true }));
    reload();
  }

  return { ...trace, isOpen, toggle, reload };
}
