/*
 * Builds the sidebar from the table of sections, with the assistant's launcher above and the
 * footer below. Each section button has two ways to go: its action from the props, or its view in
 * a new tab. Without an active group the launcher and the sections are disabled.
 */
import { AddressBar } from "../kit/AddressBar.tsx";
import { BrandEye } from "../kit/BrandEye.tsx";
import { CoreOrb } from "../kit/CoreOrb.tsx";
import { Icon } from "../kit/Icon.tsx";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import { HubFooter, type HubFooterProps } from "./HubFooter.tsx";
import { HUB_SECTIONS, type SectionAction } from "./hubSections.ts";
import { NO_GROUP, SidebarButton } from "./SidebarButton.tsx";
import "./HubSidebar.css";

/**
 * The Record demands a callback for each SectionAction, so a new action there must be supplied by
 * whoever renders the sidebar.
 */
export type HubSidebarProps = HubFooterProps &
  Record<SectionAction, () => void> & { openViewTab: OpenViewTab };

const LAUNCHER = "AI-помощник — открыть в новой вкладке";

/** Where the hub leads to. */
export function HubSidebar(props: HubSidebarProps) {
  const { active, user, openViewTab, onOpenChat } = props;
  // One hook serves all sections: attach yields the props for each button, and menuNode is drawn
  // once at the end.
  const { attach, menuNode } = useOpenInNewTab();
  // With no user, sections for admins are left out too.
  const sections = HUB_SECTIONS.filter(({ isForAdmins }) => !isForAdmins || user?.is_admin);

  return (
    <div className="hub-sidebar">
      <div className="hub-brand">
        <span className="lockup">
          <BrandEye width={30} />
          Korvan
        </span>
        <button
          type="button"
          className="hub-launcher"
          aria-label={LAUNCHER}
          title={active ? LAUNCHER : NO_GROUP}
          disabled={!active}
          onClick={() => onOpenChat()}
        >
          <CoreOrb size="100%" />
        </button>
      </div>
      <nav aria-label="Разделы активной группы">
        {sections.map(({ view, icon, label, tip, action, isMain }) => (
          <SidebarButton
            key={view}
            icon={<Icon name={icon} />}
            tip={tip}
            isMain={isMain}
            lacksGroup={!active}
            {...attach(props[action], (options) => openViewTab({ name: view }, options))}
          >
            {label}
          </SidebarButton>
        ))}
      </nav>
      <AddressBar group={active} section="ai" />
      <HubFooter {...props} />
      {menuNode}
    </div>
  );
}
