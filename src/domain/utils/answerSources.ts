import type { AnswerSource } from "./chat.ts";

/** The sources of an answer in whichever form the server gives them: a list, or an object around it, or either as JSON. */
export function normalizeSources(value: unknown): AnswerSource[] | null {
  if (typeof value === "string") return normalizeSources(parsed(value));
  if (Array.isArray(value)) return recordsIn(value).length ? recordsIn(value) : null;
  if (!isRecord(value)) return null;
  const list = [value.graphSources, value.sources].find((some) => Array.isArray(some) && some.length > 0);
  return Array.isArray(list) ? recordsIn(list) : null;
}

/** The trace can stand beside the sources. */
export function extractTraceId(value: unknown): string | null {
  const { trace_id } = isRecord(value) && !Array.isArray(value) ? value : {};
  return typeof trace_id === "string" && trace_id ? trace_id : null;
}

const recordsIn = (list: unknown[]) => list.filter(isRecord);

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}

/** Null for what is no object or list in JSON. */
function parsed(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
