import { type KeyboardEvent, useEffect, useEffectEvent, useRef } from "react";
import { createPortal } from "react-dom";
import { Icon, type IconName } from "./Icon.tsx";
import { pageSize, toPagePixels } from "./pagePixels.ts";
import "./ContextMenu.css";

export type ContextMenuItem = {
  label: string;
  icon?: IconName;
  danger?: boolean;
  disabled?: boolean;
  onSelect?: () => void;
};

/** `x` and `y` are the pointer's, as its event gives them. */
type Props = { x: number; y: number; items: ContextMenuItem[]; onClose: () => void };

const MARGIN = 8;

export function ContextMenu({ x, y, items, onClose }: Props) {
  const menuRef = useRef<HTMLDivElement>(null);
  const close = useEffectEvent(onClose);

  useEffect(() => {
    const focusedBefore = document.activeElement;
    menuRef.current?.focus();
    const closeOnEscape = (event: globalThis.KeyboardEvent) => {
      if (event.key !== "Escape") return;
      // The menu is on top: what lies under it stays open.
      event.stopPropagation();
      close();
    };
    window.addEventListener("keydown", closeOnEscape, { capture: true });
    return () => {
      window.removeEventListener("keydown", closeOnEscape, { capture: true });
      if (focusedBefore instanceof HTMLElement) focusedBefore.focus();
    };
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
        onClose();
      }}
      onContextMenu={(event) => {
        event.preventDefault();
        event.stopPropagation();
        onClose();
      }}
      onPointerDown={(event) => event.stopPropagation()}
      onMouseDown={(event) => event.stopPropagation()}
    >
      <div
        ref={menuRef}
        className="menu"
        role="menu"
        aria-label="Меню"
        tabIndex={-1}
        style={{ left, top }}
        onClick={(event) => event.stopPropagation()}
        onKeyDown={moveFocus}
      >
        {items.map(({ label, icon, danger, disabled, onSelect }) => (
          <button
            key={label}
            type="button"
            role="menuitem"
            className={danger ? "danger" : undefined}
            disabled={disabled}
            onClick={() => {
              onClose();
              onSelect?.();
            }}
          >
            {icon && <Icon name={icon} size={13} />}
            <span className="ellipsis">{label}</span>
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
