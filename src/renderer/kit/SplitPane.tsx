import { type ReactNode, useState } from "react";
import { readLocalValue, writeLocalValue } from "../lib/localStore.ts";
import { Divider } from "./Divider.tsx";
import "./SplitPane.css";

type Props = {
  /** Without it the main pane has the whole width. */
  side?: ReactNode;
  children: ReactNode;
  /** Where this computer keeps the width; another key brings its own width. */
  widthKey: string;
  dividerLabel: string;
  dividerTitle: string;
};

const MIN = 220;
const MAX = 560;
const USUAL = 320;

/** A list on the left, and on the right what was picked from it. */
export function SplitPane({ side, children, widthKey, dividerLabel, dividerTitle }: Props) {
  const [stored, setStored] = useState(() => ({ widthKey, width: readWidth(widthKey) }));
  if (stored.widthKey !== widthKey) setStored({ widthKey, width: readWidth(widthKey) });

  const setWidth = (width: number) => setStored({ widthKey, width });
  const keepWidth = (width: number) => writeLocalValue(widthKey, `${width}`);

  // In a narrow window the list leaves half of it to what it leads to.
  const columns = side ? `min(${stored.width}px, 50%) 0 minmax(0, 1fr)` : "minmax(0, 1fr)";
  return (
    <div className="split-pane" style={{ gridTemplateColumns: columns }}>
      {side && <div className="split-pane-side">{side}</div>}
      {side && (
        <Divider
          label={dividerLabel}
          title={dividerTitle}
          width={stored.width}
          min={MIN}
          max={MAX}
          onMove={setWidth}
          onMoved={keepWidth}
          onReset={() => {
            setWidth(USUAL);
            keepWidth(USUAL);
          }}
        />
      )}
      <div className="split-pane-main">{children}</div>
    </div>
  );
}

function readWidth(key: string) {
  const width = Number.parseInt(readLocalValue(key) ?? "", 10);
  return Number.isNaN(width) ? USUAL : Math.min(MAX, Math.max(MIN, width));
}
