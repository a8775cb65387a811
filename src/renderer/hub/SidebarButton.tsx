import type { ComponentProps, ReactNode } from "react";
import { CountBadge } from "../kit/controls/Badge.tsx";
import { Tip } from "../kit/Tip.tsx";
import "./SidebarButton.css";

export const NO_GROUP = "Сначала подключите группу и сделайте её активной";

type Props = Omit<ComponentProps<"button">, "className"> & {
  icon: ReactNode;
  tip: string;
  /** The entry is about a group, and none is active. */
  lacksGroup?: boolean;
  isMain?: boolean;
  /** How many wait behind it. */
  count?: number;
};

/** One entry of the hub's sidebar. It says why while it cannot be used. */
export function SidebarButton({
  icon,
  tip,
  lacksGroup = false,
  isMain = false,
  count = 0,
  children,
  ...button
}: Props) {
  return (
    <Tip text={lacksGroup ? NO_GROUP : tip} onDisabled>
      <button
        type="button"
        className={isMain ? "sidebar-button main" : "sidebar-button"}
        disabled={lacksGroup}
        {...button}
      >
        {icon}
        <span className="ellipsis">{children}</span>
        <CountBadge count={count} />
      </button>
    </Tip>
  );
}
