import { useEffect, useRef, useState } from "react";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import type { ConferenceMember } from "./conferenceMembers.ts";

export type MemberRole = "moderator" | "watcher";
export type PeopleSearch = ReturnType<typeof usePeopleSearch>;

type Found = Answer<"chat.searchUsers">;
type ByRole<Value> = Partial<Record<MemberRole, Value>>;

const SHORTEST_SEARCH = 2;

/**
 * Searches the group for people, with a field for each role. Of both fields only the text that was typed last is searched
 * for. `found` has nothing for a field until the server has answered it, and nobody after a failure.
 */
export function usePeopleSearch({ restMs = 400, limit = 10 } = {}) {
  const [texts, setTexts] = useState<ByRole<string>>({});
  const [found, setFound] = useState<ByRole<Found>>({});
  const newest = useRef(0);
  useEffect(() => () => void newest.current++, []);

  async function type(role: MemberRole, text: string) {
    const turn = ++newest.current;
    const show = (people: Found | undefined) => setFound((old) => ({ ...old, [role]: people }));
    setTexts((old) => ({ ...old, [role]: text }));
    const query = text.trim();
    if (query.length < SHORTEST_SEARCH) return show(undefined);

    await new Promise((resolve) => setTimeout(resolve, restMs));
    if (turn !== newest.current) return;
    const people = await callDomain("chat.searchUsers", { q: query, limit }).catch(() => []);
    if (turn === newest.current) show(people);
  }

  return { texts, found, type };
}

export const isAmong = (members: readonly ConferenceMember[]) => (person: { id: number }) =>
  members.some(({ id }) => id === person.id);
