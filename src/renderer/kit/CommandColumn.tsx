import type { ReactNode } from "react";
import "./CommandColumn.css";

type Props = {
  /** `Button`s with `<hr />` between their groups, and below them how the last one went. */
  commands: ReactNode;
  /** The `Block`s of the page. */
  children: ReactNode;
};

/** A page about one thing, with everything that can be done with it always at the same spot on the right. */
export function CommandColumn({ commands, children }: Props) {
  return (
    <div className="command-page">
      <div>
        <div className="command-page-main">{children}</div>
        {/* Comes last for those who read and tab through the page, as it does for the eye. */}
        <aside className="command-column" aria-label="Действия">
          {commands}
        </aside>
      </div>
    </div>
  );
}
