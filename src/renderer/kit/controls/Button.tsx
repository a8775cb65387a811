import type { ComponentProps } from "react";
import { Icon, type IconName } from "../Icon.tsx";
import { AT_WORK } from "./atWork.ts";
import "./Button.css";

type Props = Omit<ComponentProps<"button">, "className"> & {
  tone?: "normal" | "accent" | "danger" | "ghost" | "ghost-danger";
  small?: boolean;
  icon?: IconName;
  iconSize?: number;
  /** Its work is running: the button says so, in the same width, and takes no further press. */
  busy?: boolean;
  /** What the button says while busy; without it, its label followed by "…". */
  busyLabel?: string | null;
  /** For a button whose own label changes: there is always room for it, so that nothing around the button moves. */
  longestLabel?: string;
};

export function Button({
  tone = "normal",
  small = false,
  icon,
  iconSize = 14,
  busy,
  busyLabel,
  longestLabel,
  children,
  ...rest
}: Props) {
  const label = typeof children === "string" ? children : "";
  const otherLabel = busy ? label : (busyLabel ?? `${label}…`);
  return (
    <button
      type="button"
      className={`button ${tone}${small ? " small" : ""}${icon ? " with-icon" : ""}`}
      data-room-for={longestLabel ?? (busy === undefined ? undefined : otherLabel)}
      {...rest}
      {...(busy && AT_WORK)}
    >
      <span className="button-face">
        {busy ? (
          <Icon name="loaderCircle" size={icon ? iconSize : 14} className="spin" />
        ) : (
          icon && <Icon name={icon} size={iconSize} />
        )}
        <span className="ellipsis">{busy ? (busyLabel ?? <>{children}…</>) : children}</span>
      </span>
    </button>
  );
}
