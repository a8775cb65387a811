import type { ReactNode } from "react";
import { Icon, type IconName } from "../Icon.tsx";
import { IconButton } from "./IconButton.tsx";
import "./LineNote.css";

type Props = {
  icon?: IconName;
  /** Without it the note goes by itself. */
  onClose?: () => void;
  closeLabel?: string;
  children: ReactNode;
};

/** What is under way or just done: a line of text without a box, or more for the reason of a failure. */
export function LineNote({ icon = "check", onClose, closeLabel = "Скрыть", children }: Props) {
  return (
    <div className="line-note" role="status">
      <Icon name={icon} size={14} />
      <span className={onClose ? undefined : "ellipsis"}>{children}</span>
      {onClose && <IconButton icon="x" size={13} label={closeLabel} onClick={onClose} />}
    </div>
  );
}
