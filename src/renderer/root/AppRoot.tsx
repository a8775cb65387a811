import { useState, useSyncExternalStore } from "react";
import { StartupRecoveryDialog } from "../recovery/StartupRecoveryDialog.tsx";
import { useRecovery } from "../recovery/useRecovery.ts";
import { SplashScreen } from "../splash/SplashScreen.tsx";
import { createParts } from "./createParts.ts";
import { GroupGonePage } from "./GroupGonePage.tsx";
import { SignIn } from "./SignIn.tsx";
import { useAppearance } from "./useAppearance.ts";
import { useSplash } from "./useSplash.ts";
import { useUnreadCount } from "./useUnreadCount.ts";
import { useRetry, useWindowEvents } from "./useWindowEvents.ts";
import { WindowReports } from "./WindowReports.tsx";
import { WorkFrame } from "./WorkFrame.tsx";
import { isGroupGone } from "./workspace.ts";
import "./AppRoot.css";

/** The one component of every window: first the splash, then the sign-in or the tabs. */
export function AppRoot() {
  const [parts] = useState(createParts);
  const workspace = useSyncExternalStore(parts.workspace.subscribe, parts.workspace.get);
  const { phase, groups, banner, isPopout, pinnedGroup } = workspace;
  const { session } = parts;

  useWindowEvents(parts, workspace);
  useRetry(banner !== null && phase !== "loading", groups ? session.signIn : session.start);
  const appearance = useAppearance();
  const unread = useUnreadCount(phase);
  const recovery = useRecovery({ isPopout });
  const isSplashShown = useSplash(phase);

  const [hasOpened, setHasOpened] = useState(false);
  if (phase === "hub" && !hasOpened) setHasOpened(true);
  // What was begun in the tabs is still there when the user comes back from connecting another group.
  const keepsScreens = phase === "login" && hasOpened && groups !== null && groups.length > 0;

  return (
    <>
      <WindowReports workspace={workspace} />
      {phase === "login" && <SignIn session={session} workspace={workspace} />}
      {(phase === "hub" || keepsScreens) &&
        (isGroupGone(workspace) && pinnedGroup ? (
          <GroupGonePage group={pinnedGroup} />
        ) : (
          <WorkFrame
            parts={parts}
            workspace={workspace}
            appearance={appearance}
            unread={unread}
            hidden={keepsScreens}
          />
        ))}
      {phase !== "loading" && <StartupRecoveryDialog {...recovery} />}
      {isSplashShown && (
        // One element from first to last, so that the core goes on living while it fades.
        <div className={phase === "loading" ? "splash-layer" : "splash-layer leaving"}>
          <SplashScreen
            phase={groups ? "Проверяем вход…" : "Пробуждаем ядро…"}
            leaving={phase !== "loading"}
          />
        </div>
      )}
    </>
  );
}
