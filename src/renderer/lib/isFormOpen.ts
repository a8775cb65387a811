const FORMS = ".pane form";

/** Whether the user has a form before him: what stands in it is lost when its screen goes. */
export const isFormOpen = () => findShown(FORMS) !== undefined;

/** The same of any tab: they all go when the window changes its group. */
export const isFormInAnyTab = () => document.querySelectorAll(FORMS).length > 0;

/** Whether a dialog lies over what the user sees. */
export const isModalOpen = () => topModal() !== undefined;

/** Of the dialogs that the user sees, the one on top. */
export const topModal = () => findShown("[aria-modal=true]");

/** The tabs behind have forms and dialogs of their own. */
function findShown(selector: string) {
  return [...document.querySelectorAll(selector)].findLast((element) => element.checkVisibility());
}
