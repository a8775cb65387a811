import type { ReactNode } from "react";
import { Icon, type IconName } from "../Icon.tsx";
import "./Notice.css";

type Props = {
  tone?: "accent" | "success" | "warning" | "danger";
  icon?: IconName;
  /** A button at the right end. */
  action?: ReactNode;
  children: ReactNode;
};

/** A tinted line above the content: something about the whole screen that the user should know. */
export function Notice({ tone = "accent", icon = "info", action, children }: Props) {
  return (
    <div className={`notice ${tone}`} role="status">
      <Icon name={icon} size={16} />
      <span>{children}</span>
      {action}
    </div>
  );
}
