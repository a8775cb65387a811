import type { KeyboardEvent, ReactNode, Ref } from "react";
import "../ContextMenu.css";
import "./Suggestions.css";

type Props = {
  /** What people type into. */
  field: ReactNode;
  /** A button for each thing that fits the text; without any there is no menu. */
  children: readonly ReactNode[];
  /** The user doesn't want them, or has gone on to something else. */
  onClose: () => void;
  ref?: Ref<HTMLDivElement>;
};

/** A field that offers what fits its text. The arrow keys lead from the field to the offers and back. */
export function Suggestions({ field, children, onClose, ref }: Props) {
  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    if (children.length === 0) return;
    const stops = [...event.currentTarget.querySelectorAll<HTMLElement>("input, .menu > button")];
    const current = stops.indexOf(event.target as HTMLElement);
    const next = { ArrowDown: stops[current + 1], ArrowUp: stops[current - 1] }[event.key];
    if (next) next.focus();
    else if (event.key === "Escape" || (event.key === "Enter" && current === 0)) {
      stops[0]?.focus();
      onClose();
    } else return;
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the controls inside
    <div
      ref={ref}
      className="suggestions"
      onKeyDown={onKeyDown}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget)) onClose();
      }}
    >
      {field}
      {children.length > 0 && <div className="menu">{children}</div>}
    </div>
  );
}
