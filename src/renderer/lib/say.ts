import type { ReactNode } from "react";
import { createStore } from "./createStore.ts";

/** What `SaidLine` says. The same words once more are another saying. */
export const said = createStore<{ words: ReactNode; count: number }>({ words: null, count: 0 });

/** Tells those who hear the window what others see at a glance. */
export function say(words: ReactNode) {
  said.change(({ count }) => ({ words, count: count + 1 }));
}
