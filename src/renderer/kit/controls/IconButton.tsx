import type { ComponentProps } from "react";
import { Icon, type IconName } from "../Icon.tsx";
import "./Button.css";

type Props = Omit<ComponentProps<"button">, "className" | "children"> & {
  icon: IconName;
  /** The accessible name; also the hover title unless `title` gives another. */
  label: string;
  size?: number;
  /** The icon turns while this is set. */
  spinning?: boolean;
};

export function IconButton({ icon, label, size = 15, spinning = false, ...rest }: Props) {
  return (
    <button type="button" className="icon-button" aria-label={label} title={label} {...rest}>
      <Icon name={icon} size={size} className={spinning ? "spin" : undefined} />
    </button>
  );
}
