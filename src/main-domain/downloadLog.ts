import { diagFileLog } from "../domain/services/diagFileLog.ts";

/** Which files came from the server and where they went, for whoever looks for a lost one. */
export function downloadLog(text: string) {
  diagFileLog("docs-dl", text);
}

/** Answers how long it has been since. */
export function stopwatch() {
  const startedAt = performance.now();
  return () => `${Math.round(performance.now() - startedAt)}ms`;
}
