import { diagFileLog } from "../domain/services/diagFileLog.ts";
import { currentWindowGroup, withWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { backgroundPull } from "./backgroundPull.ts";
import { dialogSync } from "./services.ts";

const RETRY_DELAY_MS = 20_000;
const MAX_RETRIES = 3;

/** How the pulls of one group went. */
type PullState = {
  /** Whether one has ended, however it did. */
  isDone: boolean;
  failuresInRow: number;
  running: Promise<void> | null;
  retry: NodeJS.Timeout | undefined;
};

const states = new Map<string, PullState>();

/** Whether an empty list of dialogs means that there are none. */
export const isDialogsPullDone = () => stateOfGroup().isDone;

/** For a group that was just chosen: what failed before counts no longer. */
export function forgetDialogsPulls() {
  Object.assign(stateOfGroup(), { isDone: false, failuresInRow: 0 });
}

/**
 * Brings the dialogs of the call's group up to date in the background. Never fails; a "dialogs-updated" tells the
 * windows how it went. After a lost connection only a user gets the server asked again at once.
 */
export function dialogsPullQuiet({
  fromRetry = false,
  userAction = false,
  ifOld = false,
} = {}): Promise<void> {
  const state = stateOfGroup();
  state.running ??= pull(state, { userRefresh: fromRetry || userAction, ifOld }).finally(() => {
    state.isDone = true;
    state.running = null;
  });
  return state.running;
}

async function pull(state: PullState, options: { userRefresh: boolean; ifOld: boolean }) {
  const group = currentWindowGroup();
  if (!group) return;
  const log = (text: string) => diagFileLog("sync", `dialogs pull ${text}`);

  async function pullDialogs() {
    clearTimeout(state.retry);
    log(`start (gid=${group})`);
    const { pulled, messagesPulled } = await dialogSync.pull();
    state.failuresInRow = 0;
    log(`ok: pulled=${pulled} messages=${messagesPulled} (gid=${group})`);
    return { pulled };
  }

  function retryLater(error: unknown) {
    state.failuresInRow += 1;
    log(`FAILED (try ${state.failuresInRow}/${MAX_RETRIES}, gid=${group}): ${errorMessage(error)}`);
    if (state.failuresInRow > MAX_RETRIES) return;
    const retry = () => withWindowGroup(group, () => dialogsPullQuiet({ fromRetry: true }));
    state.retry = setTimeout(retry, RETRY_DELAY_MS).unref();
  }

  await backgroundPull("dialogs-updated", pullDialogs, {
    ...options,
    push: dialogSync.push,
    onLeftOut: () => log(`skip: offline cooldown (gid=${group})`),
    onFailure: retryLater,
  });
}

function stateOfGroup() {
  const group = currentWindowGroup() ?? "";
  const state = states.get(group) ?? { isDone: false, failuresInRow: 0, running: null, retry: undefined };
  states.set(group, state);
  return state;
}
