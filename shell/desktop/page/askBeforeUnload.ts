/**
 * Makes the browser ask whenever the window is to close, and lets a page go elsewhere without a question, whatever the
 * page itself wants: a question for a page that is being replaced could never be answered. Runs in the page as text.
 */
export function askBeforeUnload() {
  let goesElsewhere = false;
  navigation.addEventListener("navigate", ({ destination }) => {
    goesElsewhere = !destination.sameDocument;
    // The unloading that this navigation leads to begins at once or never.
    setTimeout(() => {
      goesElsewhere = false;
    });
  });
  addEventListener(
    "beforeunload",
    (event) => {
      if (goesElsewhere) event.stopImmediatePropagation();
      else event.preventDefault();
    },
    { capture: true },
  );
}
