import type { DevToolsSession, EventParams } from "./DevToolsPipe.ts";

/** A page as the browser shows it: in a window of its own, or hidden, for work that only pages can do. */
export type BrowserTab = {
  /** Speaks with the page, and `browser` with the whole browser that shows it. */
  session: DevToolsSession;
  browser: DevToolsSession;
  targetId: string;
  closed: Promise<void>;
  onCrash: (listener: (crash: Crash) => void) => void;
};

export type Crash = EventParams<"Target.targetCrashed">;

/** Whether a page failed to load because of a company's rules. */
export const isForbidden = (failure: string) => failure.includes("ERR_BLOCKED_BY_ADMINISTRATOR");

/** The value of an expression; a promise is waited for. */
export async function evaluate(
  session: DevToolsSession,
  expression: string,
  contextId?: number,
): Promise<unknown> {
  const { result, exceptionDetails } = await session.call("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
    ...(contextId === undefined ? {} : { contextId }),
  });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}

/** Leads a page to an address. What it has not answered before, it would never answer any more. */
export async function navigate({ session }: BrowserTab, url: string) {
  await session.call("Runtime.evaluate", { expression: "0" });
  const { errorText, isDownload } = await session.call("Page.navigate", { url });
  if (isDownload) throw Object.assign(new Error("The address leads to a file"), { name: "FileAddress" });
  if (errorText) throw new Error(errorText);
}

export function closeTab({ browser, targetId }: BrowserTab) {
  browser.post("Target.closeTarget", { targetId });
}
