/*
 * Gives an element its handlers through `attach`, and keeps the one menu that all of them share. A
 * right click stores the pointer's place together with that element's `openInTab`, and `menuNode`
 * is drawn from this until it is closed. Without `openInTab` only the plain click does anything,
 * and the browser's own menu stays.
 */
import { type MouseEvent, useCallback, useState } from "react";
import { ContextMenu } from "./ContextMenu.tsx";

type OpenInTab = (options: { activate: false }) => void;

/** Three ways to open a section: a click, the middle button, and a menu. `menuNode` stands somewhere in the screen. */
export function useOpenInNewTab() {
  const [menu, setMenu] = useState<{ x: number; y: number; openInTab: OpenInTab } | null>(null);

  const attach = useCallback(
    (onClick: () => void, openInTab?: OpenInTab) => ({
      onClick: () => onClick(),
      onMouseDown: (event: MouseEvent) => {
        if (event.button !== 1 || event.defaultPrevented || !openInTab) return;
        // On some platforms a middle press would otherwise start the browser's scrolling.
        event.preventDefault();
        openInTab({ activate: false });
      },
      onContextMenu: (event: MouseEvent) => {
        if (!openInTab) return;
        event.preventDefault();
        setMenu({ x: event.clientX, y: event.clientY, openInTab });
      },
    }),
    [],
  );

  const menuNode = menu && (
    <ContextMenu
      x={menu.x}
      y={menu.y}
      items={[{ label: "Открыть в новой вкладке", onSelect: () => menu.openInTab({ activate: false }) }]}
      onClose={() => setMenu(null)}
    />
  );
  return { attach, menuNode };
}
