import { ReleaseNotes } from "./ReleaseNotes.ts";

/** What a build has brought; null for one that is not in the table. */
export function findReleaseNotes(build: unknown) {
  return ReleaseNotes.find((note) => note.build === Number(build)) ?? null;
}

/** 19.11.2026 for 2026-11-19; empty for anything else. */
export function formatReleaseDate(date: string) {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(date) ?? [];
  return year ? `${day}.${month}.${year}` : "";
}
