/** How late all pages draw in this run; null when it says nothing. */
export const LATE_MS = process.env.KORVAN_TEST_PAGES_LATE_MS
  ? Number(process.env.KORVAN_TEST_PAGES_LATE_MS)
  : null;

/**
 * For `addInitScript`. Holds back what makes a page draw on its own time: the message by which React wakes itself for
 * news from outside, and the word that something was scrolled.
 */
export function drawLate(lateMs: number) {
  // A test may stop the other timers.
  const later = (task: () => void) => void scheduler.postTask(task, { delay: lateMs });

  const { postMessage } = MessagePort.prototype;
  MessagePort.prototype.postMessage = function (...message: unknown[]) {
    const send = () => Reflect.apply(postMessage, this, message);
    // Others, like the clock of a test, send something or nothing.
    if (message[0] === null) later(send);
    else send();
  };

  const scrolled = (event: Event) => {
    if (!event.isTrusted) return;
    event.stopImmediatePropagation();
    later(() => event.target?.dispatchEvent(new Event("scroll", { bubbles: event.bubbles })));
  };
  window.addEventListener("scroll", scrolled, { capture: true });
}
