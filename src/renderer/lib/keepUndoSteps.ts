/**
 * With each letter React writes the text of a large field into its default text, too, and there the browser begins a new
 * step for Ctrl+Z. Nobody reads that text once the field is on the page.
 */
export function keepUndoSteps() {
  const { prototype } = HTMLTextAreaElement;
  const property = Object.getOwnPropertyDescriptor(prototype, "defaultValue");
  Object.defineProperty(prototype, "defaultValue", {
    ...property,
    set(this: HTMLTextAreaElement, text: string) {
      if (!this.isConnected) property?.set?.call(this, text);
    },
  });
}
