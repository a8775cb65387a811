/** What the service tells of a thing. Which fields there are depends on how it was found. */
export type ServerRecord = Record<string, unknown>;

/** The first of the fields that holds a text; empty when none does. */
export function textIn(record: ServerRecord, ...fields: string[]): string {
  const text = fields.map((field) => record[field]).find((value) => typeof value === "string" && value);
  return typeof text === "string" ? text : "";
}

/** The first of the fields that holds anything; null when none does. */
export function valueIn(record: ServerRecord, ...fields: string[]): unknown {
  return fields.map((field) => record[field] ?? null).find((value) => value !== null) ?? null;
}

/** How well it fits what was looked for, in words; null when nobody has said. */
export function relevanceOf({ score = null }: ServerRecord) {
  return score === null ? null : `Релевантность: ${Number(score).toFixed(3)}`;
}
