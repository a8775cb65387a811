import type { KeyboardEvent } from "react";

/** For the first field of a long form: Enter leads on as Tab does, where it would send a form with nothing else in it. */
export function leadOn(event: KeyboardEvent<HTMLInputElement>) {
  // The one that has opened the form may still be held.
  if (event.key !== "Enter" || event.repeat) return;
  event.preventDefault();
  const { form } = event.currentTarget;
  const controls = [...(form?.querySelectorAll<HTMLElement>("input, textarea, select, button") ?? [])];
  const following = controls.slice(controls.indexOf(event.currentTarget) + 1);
  following.find((control) => control.tabIndex >= 0 && !control.matches(":disabled"))?.focus();
}
