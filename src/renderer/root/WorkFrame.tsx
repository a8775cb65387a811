/*
 * Lays out the working part of the window: the tab bar, the panes of all tabs and the dialogs over
 * them. It gathers workspace, appearance and unread count into the one context the screens
 * receive, and keeps which menu dialog is open. A screen asks for a dialog through the context,
 * the state here changes, and RootModals draws it.
 */
import { useMemo, useState } from "react";
import { LiveConferences } from "../conferences/LiveConferences.tsx";
import { DialogLayer } from "../kit/DialogLayer.tsx";
import type { useUnreadCount } from "../push/useUnreadCount.ts";
import type { Controllers } from "./createControllers.ts";
import { type OpenModal, RootModals } from "./RootModals.tsx";
import { TabPanes } from "./TabPanes.tsx";
import type { Appearance } from "./useAppearance.ts";
import type { ScreenContext } from "./ViewRouter.tsx";
import { WindowTabBar } from "./WindowTabBar.tsx";
import { groupEntry, type Workspace, windowGroup } from "./workspace.ts";
import "./WorkFrame.css";

type Props = {
  controllers: Controllers;
  workspace: Workspace;
  appearance: Appearance;
  unread: ReturnType<typeof useUnreadCount>;
  /**
   * Hides the frame but leaves it mounted, so the screens keep their state while the sign-in is
   * shown.
   */
  hidden: boolean;
};

/** The tabs with their screens, and the dialogs over them. */
export function WorkFrame({ controllers, workspace, appearance, unread, hidden }: Props) {
  const { session, navigation, tabNews } = controllers;
  const { groups, user, banner, pinnedGroup, tabs, groupSwitches, isSwitching } = workspace;
  const [openModal, setOpenModal] = useState<OpenModal>(null);
  const group = groupEntry(workspace);
  const activeGroup = windowGroup(workspace);

  // Stays the same object until a dependency changes; a fresh one on each render would redraw the
  // screens of all tabs. Opening a dialog does not change it, since setOpenModal is stable and
  // openModal is not read inside.
  const context = useMemo<ScreenContext>(
    () => ({
      navigation,
      groups: groups ?? [],
      group,
      activeGroup,
      user,
      banner,
      unreadNotifications: unread.count,
      ...appearance,
      // A failed read leaves the groups as they are known.
      onRefresh: () => session.refresh().catch(() => {}),
      onSwitch: pinnedGroup
        ? undefined
        : () =>
            session
              .followSwitch()
              .then(navigation.openDialogs)
              .catch(() => {}),
      onProfileSaved: session.signIn,
      onOpenGraphInfo: () => setOpenModal("graphInfo"),
      onOpenGraphSearch: () => setOpenModal("graphSearch"),
      onOpenNotifications: () => setOpenModal("notifications"),
    }),
    [session, navigation, groups, group, activeGroup, user, banner, pinnedGroup, unread.count, appearance],
  );

  // A single conference counts even in a background tab, the list only in front. With just the
  // list open behind the hub the result is false and LiveConferences is not mounted.
  const showsMeetings = tabs.tabs.some(
    ({ id, view }) =>
      // The list is kept up to date only while somebody looks at it.
      view.name === "conference" || (view.name === "conferences" && id === tabs.activeTabId),
  );

  return (
    <div className="work-frame" hidden={hidden}>
      {showsMeetings && <LiveConferences key={groupSwitches} />}
      <WindowTabBar controllers={controllers} workspace={workspace} />
      <TabPanes {...{ tabs, groupSwitches, isSwitching, context, tabNews }} />
      <DialogLayer>
        <RootModals
          controllers={controllers}
          workspace={workspace}
          openModal={openModal}
          onClose={() => {
            // Reads the dialog that is being closed, so only closing the notifications updates the
            // unread count.
            if (openModal === "notifications") unread.readCount();
            setOpenModal(null);
          }}
        />
      </DialogLayer>
    </div>
  );
}
