import type { ReactNode } from "react";
import { Thread } from "./ProgressBar.tsx";
import "./FileRow.css";

type Props = {
  name: string;
  /** In words, with the reason when it failed. */
  state: string;
  failed?: boolean;
  /** From 0 to 1, null while nobody knows how much is left; without it nothing is under way. */
  progress?: number | null;
  /** Small quiet buttons: cancel, try again. */
  children?: ReactNode;
};

/** The files that are on their way, above the list that they will join. */
export function FileQueue({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="file-queue" aria-label={title}>
      <h2>{title}</h2>
      <ul>{children}</ul>
    </section>
  );
}

export function FileRow({ name, state, failed = false, progress, children }: Props) {
  return (
    <li className="file-row">
      <span className="ellipsis">{name}</span>
      <span className={failed ? "file-row-state ellipsis failed" : "file-row-state ellipsis"}>{state}</span>
      <span className="file-row-commands">{children}</span>
      {progress !== undefined && <Thread label={name} value={progress} />}
    </li>
  );
}
