/** What a dialog is called until somebody finds a better name. */
export const DEFAULT_DIALOG_TITLE = "Новый диалог";

export function isDefaultDialogTitle(title: string | null | undefined) {
  return !title?.trim() || title === DEFAULT_DIALOG_TITLE;
}
