/** Whether the user has a form before him: what stands in it is lost when its screen goes. */
export function isFormOpen() {
  return [...document.querySelectorAll(".pane .modal form")].some((form) => form.checkVisibility());
}
