import { useEffect, useSyncExternalStore } from "react";
import { createStore } from "../../lib/createStore.ts";
import { onePerGroup } from "../../lib/onePerGroup.ts";

/**
 * What came of some work in a group. The server may say so only when the screen that asked for it has gone, and then the
 * note waits for whoever comes back.
 */
export function createLateNote() {
  const noteOf = onePerGroup(() => createStore<string | null>(null));
  return {
    set: (group: string | null, text: string | null) => noteOf(group).change(() => text),

    /** For the screen that shows it. */
    useNote(group: string | null) {
      const note = noteOf(group);
      // What stood there would be no news to somebody who comes back.
      useEffect(() => () => note.change(() => null), [note]);
      return useSyncExternalStore(note.subscribe, note.get);
    },
  };
}
