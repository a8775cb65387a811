import type { DesktopShell } from "../desktop/DesktopShell.ts";
import { openRoomWindow } from "./openRoomWindow.ts";
import { ROOM_MIN_H, ROOM_MIN_W } from "./roomGeometry.ts";
import { LEAVE_ROOM_DIALOG, roomNoticeUrl, UNOPENED_NOTICE_MS } from "./roomPages.ts";
import { roomOverProbeJs } from "./roomScripts.ts";

/** Opens a breakout room of a conference, from which people go back to the conference itself. */
export function openBreakoutRoom(shell: DesktopShell, url: string, { title }: { title: string }) {
  const window = openRoomWindow(shell, {
    url,
    title,
    // The conference names its rooms.
    keepsTitle: false,
    width: 1180,
    height: 800,
    minSize: { width: ROOM_MIN_W, height: ROOM_MIN_H },
    onFailure: ({ title, subtitle }) => {
      isUnopened = true;
      page.load(roomNoticeUrl(title, subtitle)).catch(() => {});
      setTimeout(() => window.destroy(), UNOPENED_NOTICE_MS);
    },
  });
  const { page } = window;
  let childLeaveAsking = false;
  let isUnopened = false;

  window.on("close-requested", ({ prevent, isQuit }) => {
    // A quit has asked the conference already.
    if (isQuit || isUnopened) return;
    prevent();
    if (!childLeaveAsking) askLeave();
  });

  async function askLeave() {
    childLeaveAsking = true;
    const isOver = await page.run(roomOverProbeJs()).catch(() => null);
    // Who cannot be asked leaves, as he wanted.
    const answer = isOver ? "leave" : await page.ask(LEAVE_ROOM_DIALOG).catch(() => "leave");
    childLeaveAsking = false;
    if (answer === "leave") window.destroy();
  }

  return window;
}
