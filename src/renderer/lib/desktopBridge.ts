import type { DesktopBridge } from "../../../shell/bridge/DesktopBridge.ts";
import type { SpeechCommands } from "../../../shell/voice/speechCommands.ts";
import { failureText } from "../../domain/utils/humanizeError.ts";
import type { ListPart, PartOfList } from "../../domain/utils/listPart.ts";
import type { COMMANDS, PayloadArguments } from "../../main-domain/commands.ts";

declare global {
  interface Window {
    /** Installed before the page's own scripts run. */
    readonly desktop: DesktopBridge;
  }
}

type Commands = typeof COMMANDS & SpeechCommands;
type AnyAnswer<Command extends keyof Commands> = Awaited<ReturnType<Commands[Command]>>;
export type Answer<Command extends keyof Commands> = Exclude<AnyAnswer<Command>, PartOfList<unknown>>;

/**
 * Sends a command to the domain layer. The message of a failure is a sentence for the user; its `name` is that of the
 * handler's error, and its `cause` that error with its own message.
 */
export function callDomain<Command extends keyof Commands>(
  command: Command,
  ...payload: PayloadArguments<Commands[Command]>
) {
  const answer = window.desktop.domain(command, ...payload).catch(tellUser) as Promise<Answer<Command>>;
  if (command === "switchGroup") for (const watch of switchWatchers) watch(answer);
  return answer;
}

type PartAnswer<Command extends keyof Commands> = Extract<AnyAnswer<Command>, PartOfList<unknown>>;
type ListCommand = {
  [Command in keyof Commands]: [PartAnswer<Command>] extends [never] ? never : Command;
}[keyof Commands];

/** Asks a command that lists rows for some of them; `callDomain` gets them all. */
export function callForPart<Command extends ListCommand>(
  command: Command,
  query: Omit<NonNullable<PayloadArguments<Commands[Command]>[0]>, "part">,
  part: ListPart,
) {
  return window.desktop.domain(command, { ...query, part }).catch(tellUser) as Promise<PartAnswer<Command>>;
}

function tellUser(cause: unknown): never {
  const error = new Error(failureText(cause), { cause });
  if (cause instanceof Error) error.name = cause.name;
  throw error;
}

const switchWatchers = new Set<(answer: Promise<unknown>) => void>();

/** Tells of every switch to another group that this window asks for, as soon as it is on its way. */
export function onGroupSwitch(watch: (answer: Promise<unknown>) => void) {
  switchWatchers.add(watch);
  return () => {
    switchWatchers.delete(watch);
  };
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
  openInBrowser,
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
  reportTabsState,
  setWindowGroup,
} = window.desktop;

let windowGroup: string | null = null;

/** Tells the main process, and the functions below, whose data the window shows. */
export function reportActiveGroup(group: string | null) {
  windowGroup = group;
  window.desktop.reportActiveGroup(group);
}

/** The group that the window shows. */
export const shownGroup = () => windowGroup;

/** Tells later whether that is still the same group: in another one the numbers of rows mean other rows. */
export function watchGroup() {
  const group = windowGroup;
  return () => group === windowGroup;
}
