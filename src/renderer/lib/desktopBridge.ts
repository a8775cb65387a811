import type { DesktopBridge } from "../../../shell/bridge/DesktopBridge.ts";
import type { COMMANDS, CommandName } from "../../main-domain/commands.ts";

declare global {
  interface Window {
    /** Installed before the page's own scripts run. */
    readonly desktop: DesktopBridge;
  }
}

type Handler<Command extends CommandName> = (typeof COMMANDS)[Command];
type Payload<Command extends CommandName> =
  Parameters<Handler<Command>> extends [] ? Record<string, never> : Parameters<Handler<Command>>[0];
export type Answer<Command extends CommandName> = Awaited<ReturnType<Handler<Command>>>;

/** Sends a command to the domain layer. Fails with an error that carries the handler's message and name. */
export function callDomain<Command extends CommandName>(
  command: Command,
  ...payload: undefined extends Payload<Command>
    ? [payload?: Payload<Command>]
    : Parameters<Handler<Command>> extends []
      ? [payload?: Payload<Command>]
      : [payload: Payload<Command>]
) {
  return window.desktop.domain(command, ...payload) as Promise<Answer<Command>>;
}

export const {
  platform,
  line,
  onDeepLink,
  onChatEvent,
  onVoiceEvent,
  onPushEvent,
  onUpdateEvent,
  pickFiles,
  setAppBadge,
  copyToSystemClipboard,
  popOutTab,
  popOutTabAt,
  onTabsReturn,
  onOpenConferenceLink,
  openConferenceRoom,
  onConferenceRoomClosed,
  focusConferenceRoom,
  livePopoutTabs,
  focusAppWindow,
  reportOpenEntity,
  findOpenEntity,
  closeConferenceRooms,
  onTabsAdopt,
  reportActiveGroup,
  reportTabsState,
  setWindowGroup,
} = window.desktop;
