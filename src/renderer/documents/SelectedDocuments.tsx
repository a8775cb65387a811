/*
 * Puts the commands for many documents inside `SelectAll`. The work itself is done by `actions`
 * and `onMassExport`, which know the selection already, so the buttons pass no ids.
 */
import { Button } from "../kit/controls/Button.tsx";
import { SelectAll } from "../kit/rows/SelectAll.tsx";
import type { Selected } from "../kit/rows/useSelection.ts";
import type { useDocumentActions } from "./useDocumentActions.ts";

type Props = {
  selection: Selected & { clear: () => void };
  actions: ReturnType<typeof useDocumentActions>;
  /** Not everybody may stop the server's work. */
  canStop: boolean;
  onMassExport: () => void;
};

/** Selects documents, and offers what can be done with all that are selected. */
export function SelectedDocuments({ selection, actions, canStop, onMassExport }: Props) {
  // Spread before a button's own props, so the delete button can replace `tone`. While `massBusy`
  // holds, even clearing the selection is disabled, not just the commands that change documents.
  const quiet = { tone: "ghost", small: true, disabled: actions.massBusy } as const;
  return (
    <SelectAll {...selection}>
      <Button {...quiet} onClick={onMassExport}>
        Экспорт zip
      </Button>
      {canStop && (
        <Button {...quiet} onClick={actions.askToStopSelected}>
          Остановить обработку
        </Button>
      )}
      <Button {...quiet} tone="ghost-danger" onClick={actions.askToDeleteSelected}>
        Удалить
      </Button>
      <Button {...quiet} onClick={selection.clear}>
        Снять всё
      </Button>
    </SelectAll>
  );
}
