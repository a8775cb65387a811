import { useContext, useEffect, useState } from "react";
import { createStore } from "../../lib/createStore.ts";
import { onePerGroup } from "../../lib/onePerGroup.ts";
import { TabShown } from "../TabShown.ts";

type Note = { text: string | null };

/**
 * What came of some work in a group. The server may say so only when the screen that asked for it has gone, and then the
 * note waits for whoever comes back.
 */
export function createLateNote() {
  const newsOf = onePerGroup(() => createStore<Note | null>(null));
  return {
    set: (group: string | null, text: string | null) => newsOf(group).change(() => ({ text })),

    /** For the screens that show it. The one on view takes it: to all others it would be no news. */
    useNote(group: string | null) {
      const news = newsOf(group);
      const isShown = useContext(TabShown);
      const [taken, setTaken] = useState<string | null>(null);
      useEffect(() => {
        // Nobody looks here, and what has been read gives way: the same words may come once more.
        if (!isShown) return news.subscribe(() => setTaken(null));
        const take = () => {
          const note = news.get();
          if (!note) return;
          news.change(() => null);
          setTaken(note.text);
        };
        take();
        return news.subscribe(take);
      }, [news, isShown]);
      return taken;
    },
  };
}
