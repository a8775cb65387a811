/*
 * Turns the stored facts of an answer, JSON text or an object, into a short line and a trace id.
 * What cannot be read as an object gives null, not an error.
 */
import type { ShownMessage } from "./dialogState.ts";

/** What is known of the making of an answer; `summary` is empty when nobody has taken its time. */
export function parseMessageStats(stats: ShownMessage["stats"]) {
  const values = readObject(stats);
  if (!values) return null;
  const { durationMs, promptTokens, completionTokens, trace_id } = values;
  const seconds = typeof durationMs === "number" ? `${Math.round(durationMs / 1000)} с` : "";
  // Null counts like missing. One known count is enough, and the other reads 0: 1500 and nothing
  // give "1500+0".
  const hasTokens = (promptTokens ?? completionTokens ?? null) !== null;
  const tokens = seconds && hasTokens ? ` · ${promptTokens ?? 0}+${completionTokens ?? 0} ток.` : "";
  return { summary: seconds + tokens, trace_id: typeof trace_id === "string" ? trace_id : null };
}

function readObject(stats: ShownMessage["stats"]): Record<string, unknown> | null {
  try {
    const value: unknown = typeof stats === "string" ? JSON.parse(stats) : stats;
    return typeof value === "object" && value !== null ? { ...value } : null;
  } catch {
    return null;
  }
}
