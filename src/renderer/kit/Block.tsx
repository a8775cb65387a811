import { type ReactNode, useId } from "react";
import "./Block.css";

type Props = {
  title: string;
  /** Right after the title: a count, a state. */
  beside?: ReactNode;
  /** Small quiet buttons at the end of its line. */
  commands?: ReactNode;
  /** The title is only a label: the content says by itself what it is. */
  quiet?: boolean;
  /** A line above it, unless it is the first. */
  ruled?: boolean;
  children: ReactNode;
};

/** One part of a page about one thing. */
export function Block({ title, beside, commands, quiet = false, ruled = !quiet, children }: Props) {
  const titleId = useId();
  return (
    <section className={`block${quiet ? " quiet" : ""}${ruled ? " ruled" : ""}`} aria-labelledby={titleId}>
      <header className="block-head">
        <h2 id={titleId}>{title}</h2>
        {beside}
        {commands && <span className="block-commands">{commands}</span>}
      </header>
      {children}
    </section>
  );
}
