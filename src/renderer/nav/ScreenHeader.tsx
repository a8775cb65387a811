import type { ReactNode } from "react";
import { Button } from "../kit/controls/Button.tsx";
import "./ScreenHeader.css";

type Props = {
  title: string;
  /** How many things the section has. */
  count?: number;
  /** A badge about all of them. */
  state?: ReactNode;
  onBack: () => void;
  backLabel?: string;
  /** What people do most with what is shown. It stands before the ways. */
  lead?: ReactNode;
  /** What else can be done on the screen; it stays beside the title in a narrow window. */
  actions?: ReactNode;
  /** What leads on from here. */
  children: ReactNode;
};

export function ScreenHeader({
  title,
  count,
  state,
  onBack,
  backLabel = "Группы",
  lead,
  actions,
  children,
}: Props) {
  return (
    <header className="screen-head">
      <div className="screen-title">
        <Button data-leads-back tone="ghost" icon="chevronLeft" iconSize={16} onClick={onBack}>
          {backLabel}
        </Button>
        <h1>
          {title}
          {count !== undefined && <span className="title-count"> · {count}</span>}
        </h1>
        {state}
      </div>
      {lead && <div className="screen-actions">{lead}</div>}
      <div className="screen-ways">{children}</div>
      {actions && <div className="screen-actions">{actions}</div>}
    </header>
  );
}
