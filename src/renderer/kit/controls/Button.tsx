import type { ComponentProps } from "react";
import { Icon, type IconName } from "../Icon.tsx";
import { AT_WORK } from "./atWork.ts";
import "./Button.css";

type Props = Omit<ComponentProps<"button">, "className"> & {
  tone?: "normal" | "accent" | "danger" | "ghost" | "ghost-danger";
  small?: boolean;
  icon?: IconName;
  iconSize?: number;
  /** Its work is running: the button says so and takes no further press. */
  busy?: boolean;
  /** What the button says while busy; without it, its label followed by "…". */
  busyLabel?: string | null;
};

export function Button({
  tone = "normal",
  small = false,
  icon,
  iconSize = 14,
  busy = false,
  busyLabel,
  children,
  ...rest
}: Props) {
  return (
    <button
      type="button"
      className={`button ${tone}${small ? " small" : ""}`}
      {...rest}
      {...(busy && AT_WORK)}
    >
      {busy ? (
        <Icon name="loaderCircle" size={14} className="spin" />
      ) : (
        icon && <Icon name={icon} size={iconSize} />
      )}
      <span className="ellipsis">{busy ? (busyLabel ?? <>{children}…</>) : children}</span>
    </button>
  );
}
