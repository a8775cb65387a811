import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { removeGroupValues } from "../lib/groupValues.ts";
import {
  groupEntry,
  storedUser,
  takeGroups,
  toUser,
  type Workspace,
  type WorkspaceStore,
  windowGroup,
} from "./workspace.ts";

export type Session = ReturnType<typeof createSession>;

/** A sign-in lasts as long as a bad network likes; the screens show meanwhile what is stored here. */
const LONGEST_SPLASH_MS = 1000;

/** Reads which groups are connected, moves between them and signs the user in. */
export function createSession(workspace: WorkspaceStore) {
  let lastRead: Promise<Answer<"authStatus">> | null = null;
  let newestSignIn = 0;
  let switchesRunning = 0;

  /** Of reads that overlap only the newest counts, and all wait for it. */
  function readGroups() {
    const answer = callDomain("authStatus", {});
    const reading: typeof answer = answer.then((status) => {
      if (lastRead && lastRead !== reading) return lastRead;
      if (status.replacedUsersOf) forgetReplacedUsers(status.replacedUsersOf);
      // In one step: screens that come while input is held could not take the focus.
      workspace.change((old) => ({ ...takeGroups(old, status.groups), isSwitching: switchesRunning > 0 }));
      return status;
    });
    lastRead = reading;
    return reading;
  }

  function settleUser(outcome: Pick<Workspace, "user" | "banner">) {
    newestSignIn++;
    workspace.change((old) => ({ ...old, ...outcome }));
  }

  async function signIn() {
    const turn = ++newestSignIn;
    const group = windowGroup(workspace.get());
    const isWanted = () => turn === newestSignIn && group === windowGroup(workspace.get());
    try {
      const { user, group: signedIn } = await callDomain("loginActive", {});
      // Another window may have made another group active, of which this one has yet to hear.
      const isOfThisGroup = group === null || group === signedIn;
      if (isWanted() && isOfThisGroup) settleUser({ user: user && toUser(user), banner: null });
    } catch (error) {
      if (isWanted()) settleUser({ user: null, banner: `Вход не выполнен: ${errorMessage(error)}` });
    }
  }

  /** A stored session saves the main window the sign-in. */
  async function findUser({ hasCookie, cachedUser }: Answer<"authStatus">) {
    if (workspace.get().isPopout || !hasCookie || !cachedUser) return await signIn();
    settleUser({ user: toUser(cachedUser), banner: null });
  }

  /** Runs when the window opens, again after it failed, and when a group was connected at the sign-in screen. */
  async function start({ signsIn = false } = {}) {
    try {
      const status = await readGroups();
      const hasGroups = status.groups.length > 0;
      if (hasGroups) await Promise.race([signsIn ? signIn() : findUser(status), sleep(LONGEST_SPLASH_MS)]);
      workspace.change((old) => {
        const connects = hasGroups ? old.connectLink !== null : old.pinnedGroup === null;
        return { ...old, phase: connects ? "login" : "hub" };
      });
    } catch (error) {
      const banner = errorMessage(error);
      workspace.change((old) => ({ ...old, groups: null, phase: old.isPopout ? "hub" : "login", banner }));
    }
  }

  /** Another group was made active in this window. */
  async function followSwitch() {
    findUser(await readGroups());
  }

  return {
    signIn,
    followSwitch,
    start: () => start(),

    async enter() {
      workspace.change((old) => ({ ...old, connectLink: null }));
      await start({ signsIn: true });
    },

    leaveSignIn: () => workspace.change((old) => ({ ...old, phase: "hub", connectLink: null })),

    /** The groups changed here or in another window. */
    async followGroups() {
      // The start reads them itself.
      if (workspace.get().phase === "loading") return;
      await readGroups();
      const { banner } = workspace.get();
      const group = groupEntry(workspace.get());
      if (!group) return;
      // Every window would sign in at once; what the sign-in that changed the groups has stored is as good.
      const user = storedUser(group);
      if (user && !banner) settleUser({ user, banner });
      else await signIn();
    },

    /** The hub removed, connected or connected again a group. */
    async refresh() {
      const { groups } = await readGroups();
      if (groups.length > 0) await signIn();
    },

    /** Until the window shows the new group, the screens of the old one take no input: it would be lost. */
    async holdScreens(switching: Promise<unknown>) {
      switchesRunning++;
      workspace.change((old) => ({ ...old, isSwitching: true }));
      // Whoever asked for the switch hears of its failure.
      await switching.catch(() => {});
      switchesRunning--;
      await readGroups().catch(() => {});
      workspace.change((old) => ({ ...old, isSwitching: switchesRunning > 0 }));
    },

    /** Tells whether the window shows the group now. */
    async switchTo(group: string) {
      const { pinnedGroup, activeGroup } = workspace.get();
      if (group !== activeGroup && !pinnedGroup) {
        await callDomain("switchGroup", group);
        await followSwitch();
      }
      return windowGroup(workspace.get()) === group;
    },
  };
}

/** Before any screen can show it. The windows hear of a new user at once, unless the application has just ended. */
function forgetReplacedUsers(groups: string[]) {
  groups.forEach(removeGroupValues);
  callDomain("forgotReplacedUsers", groups).catch(() => {});
}

const sleep = (timeMs: number) => new Promise<void>((resolve) => setTimeout(resolve, timeMs));
