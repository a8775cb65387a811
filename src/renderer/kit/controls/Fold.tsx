import { type ReactNode, useEffect, useRef } from "react";
import { Icon } from "../Icon.tsx";
import "./Fold.css";

type Props = { open: boolean; onToggle: (open: boolean) => void; title?: string; children: ReactNode };

/** Opens more of the same form in place; what it opens stands right after it. */
export function Fold({ open, onToggle, title, children }: Props) {
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    // At the lower end of a dialog nobody would see that something has opened.
    if (!open || document.activeElement !== button.current) return;
    button.current?.nextElementSibling?.scrollIntoView({ block: "nearest" });
  }, [open]);
  return (
    <button
      ref={button}
      type="button"
      className="fold"
      aria-expanded={open}
      title={title}
      onClick={() => onToggle(!open)}
    >
      <Icon name={open ? "chevronUp" : "chevronDown"} size={14} />
      <span className="ellipsis">{children}</span>
    </button>
  );
}
