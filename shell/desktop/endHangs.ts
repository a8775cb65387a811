import type { BrowserTab } from "./BrowserTab.ts";

/** While the computer sleeps, no pulse is taken. */
const PULSE_MS = 2000;
const PULSES_PER_MINUTE = 30;
/** A script that computes for so long is ended. What a busy computer makes it wait does not count. */
const COMPUTING_LIMIT_S = 10;
/** Within one task the page's clocks differ by less. */
const REST_S = 0.0001;
/** Only a page without an end shows so many dialogs in one go. */
const DIALOG_LIMIT = 10;

/**
 * A page that hangs is never asked whether its window may close, so the window would stay for ever. Nothing is lost when
 * only the user takes his time for a dialog, or the computer for the page.
 */
export function endHangs({ session, closed }: BrowserTab) {
  let pulse = 0;
  let unanswered = 0;
  /** The page's clocks when it last had a rest between two tasks. */
  let atRest: Awaited<ReturnType<typeof readClocks>> | null = null;
  let hasDialog = false;
  let dialogs = 0;

  const endScript = () => session.post("Runtime.terminateExecution");

  async function readClocks() {
    // Also a script that computes lets this through.
    const { metrics } = await session.call("Performance.getMetrics");
    const read = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? 0;
    return { pulse, computed: read("ThreadTime"), rested: read("Timestamp") - read("TaskDuration") };
  }

  async function takePulse() {
    if (hasDialog) return;
    // A page that waits for a silent server has no script that could be ended.
    if (unanswered >= PULSES_PER_MINUTE) session.post("Page.crash");
    pulse += 1;
    unanswered += 1;
    const now = await readClocks().finally(() => {
      unanswered -= 1;
    });
    if (!atRest || now.rested - atRest.rested > REST_S) atRest = now;
    else if (now.computed - atRest.computed > COMPUTING_LIMIT_S) endScript();
    else if (now.pulse - atRest.pulse > PULSES_PER_MINUTE) endScript();
  }

  session.on("Page.javascriptDialogOpening", async () => {
    hasDialog = true;
    dialogs += 1;
    if (dialogs > DIALOG_LIMIT) endScript();
    // The page comes to this between two scripts.
    await session.call("Runtime.evaluate", { expression: "0" }).catch(() => {});
    dialogs = 0;
  });
  session.on("Page.javascriptDialogClosed", () => {
    hasDialog = false;
  });
  session.post("Performance.enable");
  // What gives no answer has gone.
  const timer = setInterval(() => takePulse().catch(() => {}), PULSE_MS);
  closed.then(() => clearInterval(timer));
}
