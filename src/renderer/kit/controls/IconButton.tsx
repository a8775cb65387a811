import type { ComponentProps } from "react";
import { Icon, type IconName } from "../Icon.tsx";
import { AT_WORK } from "./atWork.ts";
import "./Button.css";

type Props = Omit<ComponentProps<"button">, "className" | "children"> & {
  icon: IconName;
  /** The accessible name; also the hover title unless `title` gives another. */
  label: string;
  size?: number;
  filled?: boolean;
  /** The icon turns while this is set. */
  spinning?: boolean;
  /** Its work is running: the button shows it and takes no further press. */
  busy?: boolean;
};

export function IconButton({
  icon,
  label,
  size = 15,
  filled,
  spinning = false,
  busy = false,
  ...rest
}: Props) {
  return (
    <button
      type="button"
      className="icon-button"
      aria-label={label}
      title={label}
      {...rest}
      {...(busy && AT_WORK)}
    >
      <Icon
        name={busy ? "loaderCircle" : icon}
        size={size}
        filled={filled}
        className={spinning || busy ? "spin" : undefined}
      />
    </button>
  );
}
