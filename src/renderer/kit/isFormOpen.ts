/** Whether the user has a form before him: what stands in it is lost when its screen goes. */
export const isFormOpen = () => isShown(".pane form");

/** Whether a dialog lies over what the user sees. */
export const isModalOpen = () => isShown("[aria-modal=true]");

/** The tabs behind have forms and dialogs of their own. */
function isShown(selector: string) {
  return [...document.querySelectorAll(selector)].some((element) => element.checkVisibility());
}
