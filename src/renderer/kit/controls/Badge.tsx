import type { ReactNode } from "react";
import "./Badge.css";

type Props = { tone?: "accent" | "success" | "warning" | "danger" | "muted"; children: ReactNode };

/** A short word about a thing: its role, its state. */
export function Badge({ tone = "muted", children }: Props) {
  return (
    <span className={`badge ${tone}`}>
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
