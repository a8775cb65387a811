/** A dialog that Enter has closed gives the focus back to its button, which the key, still held, would press again. */
export function keepHeldEnter() {
  let pressedOn: EventTarget | null = null;
  addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Enter") return;
      if (!event.repeat) pressedOn = event.target;
      else if (event.target !== pressedOn) event.preventDefault();
    },
    { capture: true },
  );
}
