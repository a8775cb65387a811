type Dated = { updated_at?: string | null } | null | undefined;

/** Which side of a row was changed last. A side without a readable time loses. */
export function compareByUpdatedAt(localRow: Dated, serverRow: Dated): "local" | "server" | "tie" {
  const difference = changedAtMs(localRow) - changedAtMs(serverRow);
  if (difference > 0) return "local";
  return difference < 0 ? "server" : "tie";
}

/** 0 when nobody knows. */
export function changedAtMs(row: Dated) {
  const time = row?.updated_at ?? "";
  // `Date.parse` would also make a time of "1" or "May".
  return (/^\d{4}-\d{2}-\d{2}[T ]\d{2}:\d{2}/.test(time) && Date.parse(time)) || 0;
}
