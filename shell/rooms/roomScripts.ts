/** Where the page of a conference is sent when somebody uses its own command to leave. */
export const ROOM_LEAVE_SIGNAL = "korvan-room-leave:";

// What follows stands in the pages of the conference server, which has its own words for things.

/** Neither "Выйти", which also ends full screen, nor "End meeting", which ends the meeting for everybody. */
const ROOM_LEAVE_ITEMS = [
  "Выйти из конференции",
  "Покинуть конференция",
  "Покинуть конференцию",
  "Выйти из встречи",
  "Покинуть встречу",
  "Leave meeting",
];
const EXIT_SCREEN_TEXT = "Вы вышли из конференции";
const ENDED_SCREEN_TEXTS = [
  "Конференция завершена",
  "Конференция была завершена",
  "Встреча завершена",
  "Встреча была завершена",
  "The meeting has ended",
  "Meeting has ended",
];
/** A meeting that goes on has pictures or at least its chat, where the same words can be written. */
const LIVE_EVIDENCE_SELECTOR = 'video, textarea, [contenteditable="true"]';

/** Makes the page report a click on its command to leave, in place of following it. Running it again adds nothing. */
export const roomLeaveHookJs = () =>
  `(${watchLeaveClicks})(${JSON.stringify(ROOM_LEAVE_ITEMS)}, ${JSON.stringify(`${ROOM_LEAVE_SIGNAL}1`)})`;

/** Gives "exit" when the user has left the meeting, "ended" when it is over for everybody, else null. */
export const roomOverProbeJs = () =>
  `(${findEndScreen})(${[EXIT_SCREEN_TEXT, ENDED_SCREEN_TEXTS, LIVE_EVIDENCE_SELECTOR].map((part) => JSON.stringify(part))})`;

function watchLeaveClicks(leaveItems: string[], signal: string) {
  const page = window as { __korvanLeaveHook?: number };
  if (page.__korvanLeaveHook) return;
  page.__korvanLeaveHook = 1;
  document.addEventListener(
    "click",
    (event) => {
      if (!(event.target instanceof Element)) return;
      const item = event.target.closest("li[role=menuitem],[role=menuitem],button,[role=button]");
      if (!item) return;
      const names = [item.getAttribute("aria-label"), item.getAttribute("title"), item.textContent];
      const text = names
        .map((name) => name ?? "")
        .join(" ")
        .replace(/\s+/g, " ")
        .trim();
      if (!leaveItems.some((leaveItem) => text.startsWith(leaveItem))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      try {
        // Closes the menu that the command stands in.
        document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", keyCode: 27, bubbles: true }));
      } catch {}
      location.href = signal;
    },
    { capture: true },
  );
}

function findEndScreen(exitText: string, endedTexts: string[], liveEvidence: string) {
  try {
    if (document.querySelector(liveEvidence)) return null;
    // biome-ignore lint/performance/useDomNodeTextContent: screens that are not shown stand in the page as well
    const text = document.body?.innerText ?? "";
    const buttons = [...document.querySelectorAll("button")];
    const canConfirm = buttons.some((button) => button.textContent?.trim() === "ОК");
    if (text.includes(exitText) && canConfirm) return "exit";
    return endedTexts.some((endedText) => text.includes(endedText)) ? "ended" : null;
  } catch {
    return null;
  }
}
