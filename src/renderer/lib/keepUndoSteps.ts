import { topModal } from "./isFormOpen.ts";

/** Lets Ctrl+Z take back what was typed in one go, and nothing outside the dialog that the user is in. */
export function keepUndoSteps() {
  joinLetters();
  stayInDialog();
}

/**
 * With each letter React writes the text of a large field into its default text, too, and there the browser begins a new
 * step for Ctrl+Z. Nobody reads that text once the field is on the page.
 */
function joinLetters() {
  const { prototype } = HTMLTextAreaElement;
  const property = Object.getOwnPropertyDescriptor(prototype, "defaultValue");
  Object.defineProperty(prototype, "defaultValue", {
    ...property,
    set(this: HTMLTextAreaElement, text: string) {
      if (!this.isConnected) property?.set?.call(this, text);
    },
  });
}

/** The steps of all fields stand in one row: one too many would lead into a field behind, and take the focus there. */
function stayInDialog() {
  addEventListener(
    "beforeinput",
    (event) => {
      const isStep = event.inputType === "historyUndo" || event.inputType === "historyRedo";
      if (isStep && topModal()?.contains(event.target as Node) === false) event.preventDefault();
    },
    { capture: true },
  );
}
