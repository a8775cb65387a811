import { useEffect, useRef } from "react";
import { DialogLayer } from "../kit/DialogLayer.tsx";
import { useInert } from "../kit/hooks/useInert.ts";
import { TabShown } from "../kit/TabShown.ts";
import { fullTabLabel, tabLabel } from "../tabs/labels.ts";
import { paneKey, type TabsState } from "../tabs/model.ts";
import { TabReportProvider } from "../tabs/TabReport.tsx";
import type { createTabNews } from "./createTabNews.ts";
import { ScreenBoundary } from "./ScreenBoundary.tsx";
import { type ScreenContext, ViewRouter } from "./ViewRouter.tsx";
import "./TabPanes.css";

type Props = {
  tabs: TabsState;
  groupSwitches: number;
  /** The screens are about to go: what is entered now would be lost. */
  isSwitching: boolean;
  context: ScreenContext;
  tabNews: ReturnType<typeof createTabNews>;
};

/** The screens of all tabs. Those in the background stay as they are and go on working. */
export function TabPanes({
  tabs: { tabs, activeTabId },
  groupSwitches,
  isSwitching,
  context,
  tabNews,
}: Props) {
  const ref = useRef<HTMLElement>(null);
  const lastFocused = useRef(new WeakMap<Element, HTMLElement>());
  const active = tabs.find(({ id }) => id === activeTabId);
  const activeScreen = active && `${paneKey(active, groupSwitches)} ${active.view.name}`;

  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever another screen is shown, or the screens take input again
  useEffect(() => {
    const panes = ref.current;
    const pane = panes?.querySelector<HTMLElement>(":scope > :not([hidden])");
    const focused = document.activeElement;
    if (!pane || pane.contains(focused)) return;
    const last = lastFocused.current.get(pane);
    const dialog = pane.querySelector<HTMLElement>("[role=dialog]");
    // One that has opened in the background covers whatever had the focus, and could not take it.
    if (dialog && !pane.contains(last?.closest("[role=dialog]") ?? null)) return dialog.focus();
    const wasWriting = last?.matches("input, textarea") ?? false;
    // What led here is hidden or gone, and the keys would start again from the top of the window.
    const isLost = focused === document.body || panes?.contains(focused);
    if (wasWriting || isLost) last?.focus();
    if (isLost && !pane.contains(document.activeElement)) pane.focus();
  }, [activeScreen, isSwitching]);

  useInert(ref, isSwitching);

  return (
    <main
      ref={ref}
      className="panes"
      onFocus={({ target }) => {
        const pane = target.closest(".pane");
        if (pane) lastFocused.current.set(pane, target);
      }}
    >
      {tabs.map((tab) => (
        <section
          key={paneKey(tab, groupSwitches)}
          className="pane"
          // Without a name all that stands in it would be read out when it takes the focus.
          aria-label={fullTabLabel(tab, null) || tabLabel(tab)}
          tabIndex={-1}
          hidden={tab.id !== activeTabId}
        >
          <TabShown value={tab.id === activeTabId}>
            <DialogLayer>
              <TabReportProvider
                tabId={tab.id}
                report={tabNews.reportEntity}
                reportTitle={tabNews.reportTitle}
              >
                <ScreenBoundary key={tab.view.name}>
                  <ViewRouter tab={tab} context={context} />
                </ScreenBoundary>
              </TabReportProvider>
            </DialogLayer>
          </TabShown>
        </section>
      ))}
    </main>
  );
}
