import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { Icon, type IconName } from "./Icon.tsx";
import { pageSize, toPagePixels } from "./pagePixels.ts";
import "./ContextMenu.css";

export type ContextMenuItem = {
  label: string;
  /** What the label leaves open. */
  title?: string;
  icon?: IconName;
  danger?: boolean;
  disabled?: boolean;
  /** For a choice among the items: the one that is in force, which takes no press. */
  checked?: boolean;
  onSelect?: () => void;
};

/** `x` and `y` are the pointer's, as its event gives them. */
type Props = {
  x: number;
  y: number;
  /** What the items are about, where the place does not tell. */
  title?: string;
  items: ContextMenuItem[];
  onClose: () => void;
};

const MARGIN = 8;

export function ContextMenu({ x, y, title, items, onClose }: Props) {
  const menuRef = useRef<HTMLDivElement>(null);
  const [focusedBefore] = useState(() => document.activeElement);

  /** Gives the focus back first: what an item opens must find it where the menu did. */
  function close() {
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus();
    onClose();
  }

  const onEscape = useEffectEvent(close);
  useEffect(() => {
    menuRef.current?.focus();
    const listen = (event: globalThis.KeyboardEvent) => {
      if (event.key !== "Escape") return;
      // The menu is on top: what lies under it stays open.
      event.stopPropagation();
      onEscape();
    };
    window.addEventListener("keydown", listen, { capture: true });
    return () => window.removeEventListener("keydown", listen, { capture: true });
  }, []);

  if (items.length === 0) return null;
  const page = pageSize();
  const left = Math.max(MARGIN, Math.min(toPagePixels(x) || 0, page.width - 260));
  const top = Math.max(MARGIN, Math.min(toPagePixels(y) || 0, page.height - 40 - 34 * items.length));

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same for the keyboard
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      className="menu-backdrop"
      onClick={(event) => {
        event.stopPropagation();
        close();
      }}
      onContextMenu={(event) => {
        event.preventDefault();
        event.stopPropagation();
        close();
      }}
      onPointerDown={(event) => event.stopPropagation()}
      onMouseDown={(event) => event.stopPropagation()}
    >
      <div
        ref={menuRef}
        className="menu"
        role="menu"
        aria-label={title ?? "Меню"}
        tabIndex={-1}
        style={{ left, top }}
        onClick={(event) => event.stopPropagation()}
        onKeyDown={moveFocus}
      >
        {title && (
          <span className="menu-title" aria-hidden="true">
            {title}
          </span>
        )}
        {items.map(({ label, title, icon, danger, disabled, checked, onSelect }) => (
          <button
            key={label}
            type="button"
            title={title}
            {...(checked === undefined
              ? { role: "menuitem" }
              : { role: "menuitemradio", "aria-checked": checked })}
            className={danger ? "danger" : undefined}
            disabled={disabled || checked}
            onClick={() => {
              close();
              onSelect?.();
            }}
          >
            {icon && <Icon name={icon} size={13} />}
            <span className="ellipsis">{label}</span>
            {checked && <Icon name="check" size={13} />}
          </button>
        ))}
      </div>
    </div>,
    document.body,
  );
}

function moveFocus(event: KeyboardEvent<HTMLElement>) {
  // Whatever is typed into the menu is not meant for the control that it belongs to.
  event.stopPropagation();
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>("button:enabled")];
  const current = items.indexOf(document.activeElement as HTMLElement);
  const next = {
    ArrowDown: items[current + 1] ?? items[0],
    ArrowUp: items[current - 1] ?? items.at(-1),
    Home: items[0],
    End: items.at(-1),
    Tab: items[current + 1] ?? items[0],
  }[event.key];
  if (!next) return;
  event.preventDefault();
  next.focus();
}
