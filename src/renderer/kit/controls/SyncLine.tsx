import type { ReactNode } from "react";
import { Icon } from "../Icon.tsx";
import "./SyncLine.css";

type Props = {
  /** Calls are under way; otherwise the words only say how things stand. */
  running?: boolean;
  /** Nothing, while there is nothing to say: the line stays, so that its place is kept and its words are read aloud. */
  children?: ReactNode;
};

/** What goes on between the list below and the server. */
export function SyncLine({ running = false, children }: Props) {
  return (
    <span className="sync-line" role="status">
      {running && <Icon name="refreshCw" size={12} className="spin" />}
      <span className="ellipsis">{children}</span>
    </span>
  );
}
