import { useContext, useEffect, useSyncExternalStore } from "react";
import { said, say } from "../lib/say.ts";
import { TabShown } from "./TabShown.ts";

/** Long enough to be heard of. Whoever walks through the window later should not find it all a second time. */
const STANDS_MS = 2000;

/** The one place of a window from which things are said. */
export function SaidLine() {
  const saying = useSyncExternalStore(said.subscribe, said.get);
  useEffect(() => {
    if (saying.words === null) return;
    const timer = setTimeout(() => say(null), STANDS_MS);
    return () => clearTimeout(timer);
  }, [saying]);
  return (
    <div className="visually-hidden" role="status">
      <div key={saying.count}>{saying.words}</div>
    </div>
  );
}

/** Words that are also said when they appear. */
export function Said({ children }: { children: string }) {
  const isShown = useContext(TabShown);
  useEffect(() => {
    if (isShown) say(children);
  }, [children, isShown]);
  return children;
}
