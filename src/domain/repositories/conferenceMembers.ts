type Member = { id?: number | null; name?: string | null; email?: string | null };

/** Lists of conferences tell members by their ids, all other answers by records. */
export type ServerMembers = {
  moderator_ids?: number[] | null;
  watcher_ids?: number[] | null;
  moderators?: Member[] | null;
  watchers?: Member[] | null;
};

/** The ids as a JSON list; null when the server does not tell. */
export function serverModeratorIds({ moderator_ids, moderators }: ServerMembers) {
  return idsOf(moderator_ids, moderators);
}

/** The ids as a JSON list; null when the server does not tell. */
export function serverWatcherIds({ watcher_ids, watchers }: ServerMembers) {
  return idsOf(watcher_ids, watchers);
}

/** `id`, `name` and `email` of each as a JSON list; null when the server does not tell. */
export function membersInfo(members: Member[] | null | undefined) {
  if (!members) return null;
  const known = members.filter(({ id }) => id != null);
  return JSON.stringify(known.map(({ id, name, email }) => ({ id, name: name ?? "", email: email ?? "" })));
}

function idsOf(ids: number[] | null | undefined, members: Member[] | null | undefined) {
  const known = ids ?? members?.map(({ id }) => id).filter((id) => id != null);
  return known ? JSON.stringify(known) : null;
}
