import type { ReactNode } from "react";
import "./RowCommands.css";

type Props = {
  children: ReactNode;
  /** Stands in the place of the commands until the pointer or the focus comes. */
  note?: ReactNode;
};

/** What can be done with a row. It is always there for the keyboard and for those who hear the page. */
export function RowCommands({ children, note }: Props) {
  return (
    <span className="row-commands">
      {note && <span className="row-note">{note}</span>}
      <span>{children}</span>
    </span>
  );
}
