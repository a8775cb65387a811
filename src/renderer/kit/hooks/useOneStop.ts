import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { moveAlong } from "../moveAlong.ts";

/**
 * For the element around buttons of which one is chosen: that one is their only stop for the Tab key, so that a blank
 * typed there by mistake changes nothing. Arrows lead along them.
 */
export function useOneStop<Group extends HTMLElement>({ choosesByArrow = false } = {}) {
  const ref = useRef<Group>(null);
  const buttons = () => [...(ref.current?.querySelectorAll<HTMLElement>("button:enabled") ?? [])];

  function setStop() {
    const choices = buttons();
    const stop =
      // Tab leads on from where the arrows have led.
      choices.find((button) => button === document.activeElement) ??
      choices.find((button) => button.matches("[aria-pressed=true], [aria-selected=true]")) ??
      choices[0];
    for (const button of choices) button.tabIndex = button === stop ? 0 : -1;
  }
  useLayoutEffect(setStop);

  return {
    ref,
    onFocus: setStop,
    onBlur: setStop,
    onKeyDown: (event: KeyboardEvent) => {
      const next = moveAlong(event, buttons());
      if (choosesByArrow) next?.click();
    },
  };
}
