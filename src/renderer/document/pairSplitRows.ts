import type { DiffLine } from "../../domain/services/client/versions.ts";

export type SplitRow = { left?: DiffLine; right?: DiffLine };

/** Puts the lines that were taken away beside those that came in their place; an unchanged line stands on both sides. */
export function pairSplitRows(lines: DiffLine[]) {
  const rows: SplitRow[] = [];
  let deleted: DiffLine[] = [];
  let added: DiffLine[] = [];
  const flush = () => {
    const count = Math.max(deleted.length, added.length);
    for (let index = 0; index < count; index++) rows.push({ left: deleted[index], right: added[index] });
    deleted = [];
    added = [];
  };

  for (const line of lines) {
    if (line.op === "del") deleted.push(line);
    else if (line.op === "add") added.push(line);
    else {
      flush();
      rows.push({ left: line, right: line });
    }
  }
  flush();
  return rows;
}
