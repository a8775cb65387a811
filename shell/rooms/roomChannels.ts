import { CHANNELS } from "../bridge/channels.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";

/** Conference rooms cannot be opened yet, so none is ever found open. */
export function installRoomChannels(shell: DesktopShell) {
  shell.handle(CHANNELS.openConferenceRoom, () => ({ ok: false, error: "not-available" }));
  shell.handle(CHANNELS.focusConferenceRoom, () => ({ ok: false, error: "not-open" }));
  shell.handle(CHANNELS.closeConferenceRooms, () => ({ ok: true, closed: 0 }));
}
