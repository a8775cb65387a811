/**
 * The browser refuses addresses of other programs, and would say so in place of what the frame shows. Runs in the frame as
 * text.
 */
export function keepFrame() {
  navigation.addEventListener("navigate", (event) => {
    if (!/^(https?|blob|data|about):/i.test(event.destination.url)) event.preventDefault();
  });
}
