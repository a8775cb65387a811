import type { ReactNode } from "react";
import { Icon, type IconName } from "../Icon.tsx";
import { ProgressBar } from "./ProgressBar.tsx";
import "./Package.css";

type Props = {
  icon?: IconName;
  title: string;
  note: string;
  /** While it is being fetched: from 0 to 1, null while nobody knows how much is left. */
  progress?: number | null;
  /** How far it has come, in words, or why it went no further. */
  status?: ReactNode;
  /** The one button, and what is rare beside it. */
  children: ReactNode;
};

/** A voice, an update: something that can be fetched. */
export function Package({ icon, title, note, progress, status, children }: Props) {
  return (
    <div className="package">
      <div>
        <b>
          {icon && <Icon name={icon} size={14} />}
          {title}
        </b>
        <p className="note">{note}</p>
      </div>
      <div className="package-commands">{children}</div>
      {progress !== undefined && <ProgressBar label={title} value={progress} />}
      {status && (
        <p className="note tabular" role="status">
          {status}
        </p>
      )}
    </div>
  );
}
