import { type MouseEvent, type RefObject, useEffect, useRef, useState } from "react";
import type { ScreenPoint } from "../../../shell/bridge/channels.ts";

/** Positions and sizes are the window's, as pointer events give them. */
export type TabDragPreview = {
  tabId: string;
  fromIndex: number;
  x: number;
  y: number;
  width: number;
  height: number;
  /** Where the tab would stand among the others. */
  overIndex: number;
  /** Letting go here gives the tab a window of its own. */
  outside: boolean;
  screen: ScreenPoint;
};

type DraggedTab = { tabId: string; fromIndex: number; canPopOut: boolean };

type Callbacks = {
  bar: RefObject<HTMLElement | null>;
  onPopOut: (tabId: string, at: ScreenPoint) => void;
  onReorder?: (tabId: string, index: number) => void;
};

const THRESHOLD_PX = 6;

/** Lets a tab be dragged along the bar or out of it. The bar's tabs carry their id in `data-tab-id`. */
export function useTabDrag({ bar, onPopOut, onReorder }: Callbacks) {
  const [preview, setPreview] = useState<TabDragPreview | null>(null);
  const endsInClick = useRef(false);
  const cancelDrag = useRef<() => void>(undefined);
  useEffect(() => () => cancelDrag.current?.(), []);

  function onPress(press: MouseEvent, { tabId, fromIndex, canPopOut }: DraggedTab) {
    // Or the text under the pointer would be selected where the tab is let go.
    press.preventDefault();
    endsInClick.current = false;
    let last: TabDragPreview | null = null;

    const move = (event: globalThis.MouseEvent) => {
      const travelled = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY);
      if (!last && travelled < THRESHOLD_PX) return;
      document.body.classList.add("tab-dragging");
      last = { tabId, fromIndex, ...readPointer(event, bar.current, tabId, fromIndex) };
      last.outside &&= canPopOut;
      setPreview(last);
    };
    const end = () => {
      window.removeEventListener("mousemove", move);
      window.removeEventListener("mouseup", drop);
      window.removeEventListener("keydown", cancelOnEscape);
      window.removeEventListener("blur", end);
      document.body.classList.remove("tab-dragging");
      // The release is followed by a click on the tab, which must not select it.
      endsInClick.current = last !== null;
      setPreview(null);
    };
    const drop = () => {
      end();
      if (last?.outside) onPopOut(tabId, last.screen);
      else if (last && last.overIndex !== fromIndex) onReorder?.(tabId, last.overIndex);
    };
    const cancelOnEscape = (event: KeyboardEvent) => {
      if (event.key === "Escape") end();
    };

    cancelDrag.current?.();
    cancelDrag.current = end;
    window.addEventListener("mousemove", move);
    window.addEventListener("mouseup", drop);
    window.addEventListener("keydown", cancelOnEscape);
    window.addEventListener("blur", end);
  }

  /** A click by keyboard never belongs to a drag. */
  const endsDrag = (click: MouseEvent) => click.detail > 0 && endsInClick.current;
  return { preview, onPress, endsDrag };
}

function readPointer(
  event: globalThis.MouseEvent,
  bar: HTMLElement | null,
  tabId: string,
  fromIndex: number,
) {
  const x = event.clientX;
  const y = event.clientY;
  const tabs = [...(bar?.querySelectorAll<HTMLElement>("[data-tab-id]") ?? [])];
  const dragged = tabs.find((tab) => tab.dataset.tabId === tabId)?.getBoundingClientRect();
  const others = tabs.filter((tab) => tab.dataset.tabId !== tabId).map((tab) => tab.getBoundingClientRect());
  const edges = bar?.getBoundingClientRect();
  const outside =
    !edges || y > edges.bottom + 16 || y < edges.top - 16 || x < edges.left - 40 || x > edges.right + 40;
  return {
    x,
    y,
    width: dragged?.width ?? 140,
    height: dragged?.height ?? 30,
    outside,
    overIndex: outside ? fromIndex : others.filter((tab) => tab.left + tab.width / 2 < x).length,
    screen: { x: Math.round(event.screenX), y: Math.round(event.screenY) },
  };
}

/** The place of the tab before which the dragged one would land, when there is such a tab. */
export function dropMarkIndex({ overIndex, fromIndex, outside }: TabDragPreview) {
  if (outside || overIndex === fromIndex) return null;
  return overIndex < fromIndex ? overIndex : overIndex + 1;
}
