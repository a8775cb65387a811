import type { BrowserTab } from "./BrowserTab.ts";

/** While the computer sleeps, no pulse is taken. */
const PULSE_MS = 2000;
const PULSES_PER_MINUTE = 30;
/** A meeting that has stood still for longer is lost anyway, and a page can hide that it is no longer printed. */
const PRINT_LIMIT_MINUTES = 10;
/** A script that computes for so long is ended. What a busy computer makes it wait does not count. */
const COMPUTING_LIMIT_S = 10;
/** Only a page without an end shows so many dialogs in one go. */
const DIALOG_LIMIT = 10;

/**
 * A page that hangs is never asked whether its window may close, so the window would stay for ever. Nothing is lost when
 * only the user takes his time for a dialog, or the computer for the page.
 */
export function endHangs({ session, closed }: BrowserTab) {
  /** Since the page last had a rest between two scripts. */
  let pulses = 0;
  /** What it had computed at the first of them. */
  let computedBefore: number | null = null;
  let hasDialog = false;
  let dialogs = 0;
  let isPrinting = false;

  const endScript = () => session.post("Runtime.terminateExecution");

  async function noticeRest() {
    // The page comes to this between two scripts. One that has crashed answers with an error, and may be loaded anew.
    await session.call("Runtime.evaluate", { expression: "0" }).catch(() => {});
    pulses = 0;
    computedBefore = null;
    dialogs = 0;
  }

  async function takePulse() {
    if (hasDialog) return;
    pulses += 1;
    // The user may take his time for saying how to print.
    const minutes = isPrinting ? PRINT_LIMIT_MINUTES : 1;
    // It waits for a silent server, or each script that is ended leads to the next one.
    if (pulses > minutes * PULSES_PER_MINUTE) session.post("Page.crash");
    noticeRest();
    // Also a script that computes lets this through.
    const { metrics } = await session.call("Performance.getMetrics");
    const computed = metrics.find(({ name }) => name === "ThreadTime")?.value ?? 0;
    computedBefore ??= computed;
    if (computed - computedBefore > COMPUTING_LIMIT_S) endScript();
  }

  session.on("Page.javascriptDialogOpening", () => {
    hasDialog = true;
    dialogs += 1;
    if (dialogs > DIALOG_LIMIT) endScript();
    noticeRest();
  });
  session.on("Page.javascriptDialogClosed", () => {
    hasDialog = false;
  });
  session.post("Performance.enable");
  // What gives no answer has gone.
  const timer = setInterval(() => takePulse().catch(() => {}), PULSE_MS);
  closed.then(() => clearInterval(timer));

  return {
    notePrinting(on: boolean) {
      isPrinting = on;
      if (!on) pulses = 0;
    },
  };
}
