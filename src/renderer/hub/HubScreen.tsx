/*
 * Puts the sidebar beside the groups and holds the two flags that open the settings and the
 * updates. Everything else comes from the parent and is divided between the two halves.
 */
import { useState } from "react";
import type { TextSize, Theme } from "../../main-domain/applicationCommands.ts";
import { SettingsModal } from "../settings/SettingsModal.tsx";
import { ShortcutOfferModal } from "../settings/ShortcutOfferModal.tsx";
import { UpdatesHubModal } from "../updates/UpdatesHubModal.tsx";
import { HubGroups, type HubGroupsProps } from "./HubGroups.tsx";
import { HubSidebar, type HubSidebarProps } from "./HubSidebar.tsx";
import "./HubScreen.css";

/**
 * The two omitted callbacks are supplied here, because the modals they open belong to this screen.
 */
type Props = HubGroupsProps &
  Omit<HubSidebarProps, "onOpenSettings" | "onOpenUpdates"> & {
    theme?: Theme;
    textSize?: TextSize;
    onSetTheme: (theme: Theme) => void;
    onSetTextSize: (textSize: TextSize) => void;
    onOpenGraphInfo: () => void;
  };

/** The home of every window: the groups on this computer, and the ways into the active one. */
export function HubScreen({
  groups,
  banner,
  onRefresh,
  onSwitch,
  theme = "light",
  textSize = "md",
  onSetTheme,
  onSetTextSize,
  onOpenGraphInfo,
  ...sidebar
}: Props) {
  // Both halves need these two, so they are read from the rest and stay in it for the sidebar.
  const { active, onOpenChat } = sidebar;
  const [isSettingsOpen, setIsSettingsOpen] = useState(false);
  // Independent of the settings flag: updates can be opened from the sidebar or from the settings,
  // and closing them leaves the settings as they were.
  const [areUpdatesOpen, setAreUpdatesOpen] = useState(false);

  // Without an active group the settings get no onOpenGraphInfo at all.
  return (
    <div className="hub">
      <HubSidebar
        {...sidebar}
        onOpenSettings={() => setIsSettingsOpen(true)}
        onOpenUpdates={() => setAreUpdatesOpen(true)}
      />
      <HubGroups {...{ groups, active, banner, onOpenChat, onRefresh, onSwitch }} />
      {isSettingsOpen && (
        <SettingsModal
          {...{ theme, onSetTheme, textSize, onSetTextSize }}
          activeGroup={active}
          onOpenGraphInfo={active ? onOpenGraphInfo : undefined}
          onOpenUpdates={() => setAreUpdatesOpen(true)}
          onClose={() => setIsSettingsOpen(false)}
        />
      )}
      {areUpdatesOpen && <UpdatesHubModal onClose={() => setAreUpdatesOpen(false)} />}
      <ShortcutOfferModal />
    </div>
  );
}
