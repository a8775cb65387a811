import type { ReactNode } from "react";
import { Icon, type IconName } from "../Icon.tsx";
import "./ListState.css";

type Props = {
  icon?: IconName;
  /** One sentence: what is missing or what happened. */
  children: ReactNode;
  /** The one button that helps. */
  action?: ReactNode;
};

/** What a list shows in place of its rows. */
export function EmptyState({ icon, children, action }: Props) {
  return (
    <div className="empty-state">
      {icon && <Icon name={icon} size={22} />}
      <p>{children}</p>
      {action}
    </div>
  );
}
