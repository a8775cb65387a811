import type { ReactNode } from "react";
import "./Badge.css";

type Props = {
  /** "plain" is for the usual state, which is said but does not stand out. */
  tone?: "accent" | "success" | "warning" | "danger" | "info" | "muted" | "plain";
  /** A turning ring says that the state will pass by itself. */
  busy?: boolean;
  /** What the word leaves open. */
  title?: string;
  children: ReactNode;
};

/** A short word about a thing: its role, its state. */
export function Badge({ tone = "muted", busy = false, title, children }: Props) {
  return (
    <span className={`badge ${tone}`} title={title}>
      {busy && <span className="badge-ring spin" />}
      <span className="ellipsis">{children}</span>
    </span>
  );
}

/** How many are waiting; nothing for none. The control around it says so in words. */
export function CountBadge({ count, title }: { count: number; title?: string }) {
  return (
    count > 0 && (
      <span className="count-badge" title={title} aria-hidden="true">
        {count > 99 ? "99+" : count}
      </span>
    )
  );
}
