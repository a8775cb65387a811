import type { Locator } from "playwright-core";

/** Whether the middle of an element stands where people see it: nothing lies over it, and no edge hides it. */
export const isInSight = (place: Locator) =>
  place.evaluate((element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });
