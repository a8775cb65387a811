import { type RefObject, useEffect, useEffectEvent } from "react";

const listeners = new Set<(place: Element) => void>();

/** For a list that draws only what is in sight: calls back when it has to draw all, and at once. */
export function useDrawAll(list: RefObject<HTMLElement | null>, drawAll: () => void) {
  const draw = useEffectEvent((place: Element) => {
    if (place.contains(list.current)) drawAll();
  });
  useEffect(() => {
    const listen = (place: Element) => draw(place);
    listeners.add(listen);
    return () => {
      listeners.delete(listen);
    };
  }, []);
}

export function drawAllIn(place: Element) {
  for (const listen of listeners) listen(place);
}
