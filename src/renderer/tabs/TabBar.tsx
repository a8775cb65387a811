/*
 * Draws the window's row of tabs with its home, reload and close buttons, and turns clicks, wheel,
 * keys and drags into calls to the parent. The parent owns the tabs and their order; only passing
 * things such as the menu, the tooltip and the drag preview live here. A press on a tab goes to
 * `useTabDrag` first, and the click that follows selects the tab only if `endsDrag` doesn't claim
 * it. Tooltip and drag ghost are placed in page pixels, so measured positions pass through
 * `toPagePixels`.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { ScreenPoint } from "../../../shell/bridge/channels.ts";
import { BrandEye } from "../kit/BrandEye.tsx";
import { ContextMenu, type ContextMenuItem } from "../kit/ContextMenu.tsx";
import { CountBadge } from "../kit/controls/Badge.tsx";
import { useTimedState } from "../kit/hooks/useTimedState.ts";
import { Icon } from "../kit/Icon.tsx";
import { moveAlong } from "../kit/moveAlong.ts";
import { pageSize, toPagePixels } from "../kit/pagePixels.ts";
import { fullTabLabel, tabLabel } from "./labels.ts";
import type { TabRecord } from "./model.ts";
import { hasPopout } from "./pageFragment.ts";
import { TabContent } from "./TabContent.tsx";
import { dropMarkIndex, useTabDrag } from "./useTabDrag.ts";
import "./TabBar.css";

type Props = {
  tabs: TabRecord[];
  activeTabId: string;
  /**
   * Null leaves the group out of the tooltip and off the tabs.
   */
  groupLabel: string | null;
  /** Notifications by tab id. */
  badges: ReadonlyMap<string, number>;
  /** Local ids of the conferences that are on right now. */
  liveConfIds: ReadonlySet<number | string>;
  /** Stands before the tabs. */
  leading?: ReactNode;
  onSelect: (id: string) => void;
  onClose: (id: string) => void;
  onCloseOthers: (id: string) => void;
  onCloseRight: (id: string) => void;
  /**
   * The optional handlers also decide what is drawn: without one, its button or menu entry is
   * missing.
   */
  onCloseAll?: () => void;
  /**
   * `at` is null when the window is asked for from the menu, since there is no drop point then.
   */
  onPopOut?: (id: string, options: { viaDrag: boolean; at: ScreenPoint | null }) => void;
  onReorder?: (id: string, index: number) => void;
  onHome?: () => void;
  onReload?: () => void;
};

export function TabBar(props: Props) {
  const { tabs, activeTabId, groupLabel, badges, liveConfIds, leading } = props;
  const { onSelect, onClose, onCloseAll, onPopOut, onReorder, onHome, onReload } = props;
  const barRef = useRef<HTMLElement>(null);
  // `hasRight` is worked out when the menu opens and kept with it, as the menu itself doesn't know
  // the tab's index.
  const [menu, setMenu] = useState<{ x: number; y: number; tab: TabRecord; hasRight: boolean } | null>(null);
  const [tooltip, setTooltip] = useState<{ left: number; top: number; tab: TabRecord } | null>(null);
  // Nothing here sets it back to false; the reload icon relies on `useTimedState` for that.
  const [isReloading, setIsReloading] = useTimedState(false, 600);

  const { preview, onPress, endsDrag } = useTabDrag({
    bar: barRef,
    // The wrapper is passed even without a handler; `canPopOut` is false in that case, and the
    // optional call does nothing.
    onPopOut: (id, at) => onPopOut?.(id, { viaDrag: true, at }),
    onReorder,
  });
  // Looked up by id on each render, so a tab that disappears during a drag gives undefined and its
  // ghost is no longer drawn.
  const draggedTab = preview && tabs.find((tab) => tab.id === preview.tabId);
  // Without a preview this is null and equals no index, so no tab gets the "drop-before" mark.
  const dropMark = preview && dropMarkIndex(preview);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a title that comes late moves the tab out of sight
  useEffect(() => {
    // Found in the DOM by the id that each list item carries. With no matching tab there is no
    // list, and the effect ends without an observer.
    const tab = barRef.current?.querySelector(`[data-tab-id="${activeTabId}"]`);
    const list = tab?.parentElement;
    if (!list) return;
    // It is called at once, and then whenever the window or another tab gets narrower or wider.
    const observer = new ResizeObserver(() => tab.scrollIntoView({ block: "nearest", inline: "nearest" }));
    // The list reports a change of the window's width, its children a change of their labels. The
    // children are gathered anew whenever `tabs` changes, because an observer doesn't pick up
    // added elements by itself.
    for (const element of [list, ...list.children]) observer.observe(element);
    return () => observer.disconnect();
  }, [activeTabId, tabs]);

  // Places the tooltip under the tab, 4 pixels below its lower edge, and keeps it within the page.
  function showTooltip(tab: TabRecord, element: HTMLElement) {
    const place = element.getBoundingClientRect();
    // Leaves 350 pixels for the tooltip: on a page 1000 wide, a tab at 800 gets its tooltip at
    // 650.
    const left = Math.min(Math.round(toPagePixels(place.left)), pageSize().width - 350);
    // The lower bound comes last and wins: on a page 300 wide the line above gives at most -50,
    // which becomes 4.
    setTooltip({ tab, left: Math.max(4, left), top: Math.round(toPagePixels(place.bottom)) + 4 });
  }

  return (
    <header className="tab-bar" ref={barRef}>
      {onHome && (
        <HomeButton
          isHome={tabs.some((tab) => tab.id === activeTabId && tab.view.name === "hub")}
          onHome={onHome}
        />
      )}
      {leading}
      <ul
        className="tabs"
        aria-label="Вкладки приложения"
        onKeyDown={(event) =>
          moveAlong(event, [...event.currentTarget.querySelectorAll<HTMLElement>(".tab-main")])
        }
        onWheel={(event) => event.currentTarget.scrollBy({ left: event.deltaY })}
      >
        {tabs.map((tab, index) => {
          const isActive = tab.id === activeTabId;
          const label = tabLabel(tab);
          // A conference tab without an id looks up NaN, which equals no real conference id, so it
          // isn't marked as live.
          const isLive =
            tab.view.name === "conference" && liveConfIds.has(tab.view.conferenceId ?? Number.NaN);
          // The active tab shows no count, as its content is already in view; a tab missing from
          // the map counts as 0.
          const news = isActive ? 0 : (badges.get(tab.id) ?? 0);
          const isDragged = preview?.tabId === tab.id;
          return (
            <li
              key={tab.id}
              data-tab-id={tab.id}
              className={[
                "tab",
                isActive && "active",
                isDragged && (preview.outside ? "drag-source" : "dragging"),
                dropMark === index && "drop-before",
              ]
                .filter(Boolean)
                .join(" ")}
              aria-label={fullTabLabel(tab, groupLabel) || label}
              onPointerEnter={(event) => showTooltip(tab, event.currentTarget)}
              onPointerLeave={() => setTooltip(null)}
              onMouseDown={(event) => {
                // Any press hides the tooltip, so that it doesn't cover a drag or a menu.
                setTooltip(null);
                if (event.button === 1) {
                  // Keeps the browser from starting its own scrolling on the middle button.
                  event.preventDefault();
                  onClose(tab.id);
                } else if (event.button === 0 && !event.defaultPrevented) {
                  // A lone tab can't be dragged out into a window, nor can a view without a
                  // popout. The press is still passed on, with this flag false.
                  const canPopOut = Boolean(onPopOut) && tabs.length > 1 && hasPopout(tab.view);
                  onPress(event, { tabId: tab.id, fromIndex: index, canPopOut });
                }
              }}
              onContextMenu={(event) => {
                event.preventDefault();
                setTooltip(null);
                // The last tab has nothing to its right: with three tabs, index 2 gives `2 < 2`,
                // so `hasRight` is false.
                setMenu({ x: event.clientX, y: event.clientY, tab, hasRight: index < tabs.length - 1 });
              }}
            >
              <button
                type="button"
                className="tab-main"
                aria-description={news > 0 ? `Новые уведомления: ${news}` : undefined}
                aria-current={isActive ? "page" : undefined}
                // The arrows lead from tab to tab; Tab leads past them all.
                tabIndex={isActive ? 0 : -1}
                onClick={(event) => endsDrag(event) || onSelect(tab.id)}
              >
                <span className="visually-hidden">Вкладка: </span>
                <TabContent tab={tab} />
                {tab.view.name === "dialogs" && tab.title && groupLabel && (
                  <span className="tab-group ellipsis" title="" aria-hidden="true">
                    {groupLabel}
                  </span>
                )}
                {isLive && (
                  <>
                    <span className="visually-hidden"> — видеоконференция идёт</span>
                    <span className="tab-live" title="Видеоконференция идёт прямо сейчас" aria-hidden="true">
                      <Icon name="video" size={12} />
                    </span>
                  </>
                )}
                <CountBadge count={news} title="Новые уведомления" />
              </button>
              <button
                type="button"
                className="tab-close"
                title="Закрыть вкладку"
                aria-label={`Закрыть вкладку: ${label}`}
                tabIndex={isActive ? 0 : -1}
                // Claims the press, so that it starts no drag.
                onMouseDown={(event) => event.button === 0 && event.preventDefault()}
                onClick={() => onClose(tab.id)}
              >
                <Icon name="x" size={12} />
              </button>
            </li>
          );
        })}
      </ul>
      <span className="tab-bar-space" />
      {onReload && (
        <button
          type="button"
          className="tab-bar-button"
          title="Обновить страницу (Ctrl+R)"
          aria-label="Обновить страницу"
          onClick={() => {
            // Set before the callback, so the icon starts turning whatever `onReload` goes on to
            // do.
            setIsReloading(true);
            onReload();
          }}
        >
          <Icon name="refreshCw" size={13} className={isReloading ? "spin" : undefined} />
        </button>
      )}
      {onCloseAll && tabs.length > 1 && (
        <button
          type="button"
          className="tab-bar-button"
          title="Закрыть все вкладки"
          aria-label="Закрыть все вкладки"
          onClick={onCloseAll}
        >
          <Icon name="x" size={13} />
          Закрыть все
        </button>
      )}
      {tooltip && !preview && (
        <div className="tab-tooltip" style={{ left: tooltip.left, top: tooltip.top }} aria-hidden="true">
          {tabLabel(tooltip.tab)}
          {groupLabel && <span>{groupLabel}</span>}
        </div>
      )}
      {preview && draggedTab && (
        <div
          className={preview.outside ? "tab drag-ghost drag-ghost-outside" : "tab drag-ghost"}
          style={{
            left: toPagePixels(preview.x - preview.width / 2),
            top: toPagePixels(preview.y - preview.height / 2),
            width: toPagePixels(preview.width),
            height: toPagePixels(preview.height),
          }}
          aria-hidden="true"
        >
          <TabContent tab={draggedTab} />
        </div>
      )}
      {menu && (
        <ContextMenu x={menu.x} y={menu.y} items={tabMenu(menu, props)} onClose={() => setMenu(null)} />
      )}
    </header>
  );
}

/**
 * Builds the entries for the tab that was clicked, which needn't be the active one. Entries whose
 * handler is missing are left out, while those that make no sense at the moment stay in place but
 * disabled.
 */
function tabMenu({ tab, hasRight }: { tab: TabRecord; hasRight: boolean }, props: Props): ContextMenuItem[] {
  const { onPopOut, onCloseAll } = props;
  // Taken from the current tabs on each render, unlike `hasRight`, so it follows tabs that open or
  // close while the menu is up.
  const isOnly = props.tabs.length === 1;
  return [
    ...(onPopOut
      ? [
          {
            label: "Открыть в отдельном окне",
            disabled: isOnly || !hasPopout(tab.view),
            onSelect: () => onPopOut(tab.id, { viaDrag: false, at: null }),
          },
        ]
      : []),
    { label: "Закрыть вкладку", onSelect: () => props.onClose(tab.id) },
    ...(onCloseAll ? [{ label: "Закрыть все вкладки", disabled: isOnly, onSelect: onCloseAll }] : []),
    { label: "Закрыть другие вкладки", disabled: isOnly, onSelect: () => props.onCloseOthers(tab.id) },
    { label: "Закрыть вкладки справа", disabled: !hasRight, onSelect: () => props.onCloseRight(tab.id) },
  ];
}

/**
 * Goes to the home screen, and when that is already open, shows a short note under the button
 * instead of seeming to do nothing.
 */
function HomeButton({ isHome, onHome }: { isHome: boolean; onHome: () => void }) {
  const ref = useRef<HTMLButtonElement>(null);
  // Serves as the key of the eye, so each click mounts a new one and its animation runs again. At
  // 0 the eye has no "ping" class and rests.
  const [clicks, setClicks] = useState(0);
  // Holds the note's left edge; null means no note. The 2800 milliseconds are handed to
  // `useTimedState`, as nothing here clears the note by timer.
  const [noteLeft, setNoteLeft] = useTimedState<number | null>(null, 2800);
  return (
    <>
      <button
        ref={ref}
        type="button"
        className="tab-bar-button tab-bar-home"
        title="На главную"
        aria-label="На главную"
        onClick={() => {
          setClicks(clicks + 1);
          const left = Math.round(toPagePixels(ref.current?.getBoundingClientRect().left ?? 8));
          // `isHome` is still the value from before the click. Coming from another tab therefore
          // stores null, and no note greets the user on arrival. The check of `isHome` in the
          // markup also hides the note once another tab becomes active.
          setNoteLeft(isHome ? left : null);
          onHome();
        }}
      >
        {/* A new key starts the ping from its beginning. */}
        <BrandEye key={clicks} width={17} className={clicks > 0 ? "ping" : undefined} />
      </button>
      {isHome && noteLeft !== null && (
        <div className="tab-bar-note" role="status" style={{ left: noteLeft }}>
          Вы уже на главной странице приложения с группами
        </div>
      )}
    </>
  );
}
