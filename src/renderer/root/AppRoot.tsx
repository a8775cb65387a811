/*
 * Makes one set of controllers for the window, reads their workspace store and draws what the
 * phase in it calls for. "login" shows the sign-in, "hub" the tabs or the page of a forgotten
 * group, and any phase but "loading" tells the splash to leave. User actions go through the
 * controllers into the store, and the changed workspace comes back here as a new render.
 */
import { useState, useSyncExternalStore } from "react";
import { SaidLine } from "../kit/Said.tsx";
import { useUnreadCount } from "../push/useUnreadCount.ts";
import { StartupRecoveryDialog } from "../recovery/StartupRecoveryDialog.tsx";
import { useRecovery } from "../recovery/useRecovery.ts";
import { SplashLayer } from "../splash/SplashLayer.tsx";
import { createControllers } from "./createControllers.ts";
import { GroupGonePage } from "./GroupGonePage.tsx";
import { SignIn } from "./SignIn.tsx";
import { useAppearance } from "./useAppearance.ts";
import { useRetry, useWindowEvents } from "./useWindowEvents.ts";
import { WindowReports } from "./WindowReports.tsx";
import { WorkFrame } from "./WorkFrame.tsx";
import { isGroupGone } from "./workspace.ts";

/** The one component of every window: first the splash, then the sign-in or the tabs. */
export function AppRoot() {
  // The function itself is handed to useState, so React keeps the first result and later renders
  // share the same store.
  const [controllers] = useState(createControllers);
  const workspace = useSyncExternalStore(controllers.workspace.subscribe, controllers.workspace.get);
  const { phase, groups, banner, isPopout, pinnedGroup } = workspace;
  const { session } = controllers;

  useWindowEvents(controllers, workspace);
  // With groups known, even an empty list, signing in again is enough; null means the start itself
  // has to be repeated.
  useRetry(banner !== null && phase !== "loading", groups ? session.signIn : session.start);
  const appearance = useAppearance();
  const unread = useUnreadCount(phase);
  const recovery = useRecovery({ isPopout });

  const [hasOpened, setHasOpened] = useState(false);
  // Setting state while rendering is allowed here because the second condition stops it after one
  // turn. The flag is never taken back.
  if (phase === "hub" && !hasOpened) setHasOpened(true);
  // What was begun in the tabs is still there when the user comes back from connecting another group.
  const keepsScreens = phase === "login" && hasOpened && groups !== null && groups.length > 0;

  return (
    <>
      <WindowReports workspace={workspace} />
      <SaidLine />
      {phase === "login" && <SignIn session={session} workspace={workspace} />}
      {(phase === "hub" || keepsScreens) &&
        (isGroupGone(workspace) && pinnedGroup ? (
          <GroupGonePage group={pinnedGroup} />
        ) : (
          <WorkFrame
            controllers={controllers}
            workspace={workspace}
            appearance={appearance}
            unread={unread}
            hidden={keepsScreens}
          />
        ))}
      {phase !== "loading" && <StartupRecoveryDialog {...recovery} />}
      <SplashLayer phase={groups ? "Проверяем вход…" : "Пробуждаем ядро…"} leaving={phase !== "loading"} />
    </>
  );
}
