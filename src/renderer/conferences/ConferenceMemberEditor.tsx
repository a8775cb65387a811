import { type ReactNode, useEffect, useRef } from "react";
import { bringIntoSight } from "../kit/bringIntoSight.ts";
import { Candidates } from "../kit/controls/Candidates.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { Token } from "../kit/controls/Token.tsx";
import type { ConferenceMember } from "./conferenceMembers.ts";
import { isAmong, type MemberRole, type PeopleSearch } from "./usePeopleSearch.ts";
import "./ConferenceMemberEditor.css";

type Props = {
  role: MemberRole;
  members: readonly ConferenceMember[];
  nameOf: (member: ConferenceMember) => string;
  search: PeopleSearch;
  /** Who is not offered. */
  taken?: readonly ConferenceMember[];
  /** Says that there is nobody yet. */
  none: string;
  removeTitle: string;
  onAdd: (person: ConferenceMember) => void;
  onRemove: (member: ConferenceMember) => void;
  /** Another way to choose people, beside the name of the role. */
  children?: ReactNode;
};

export const ROLE_LABELS: Record<MemberRole, string> = { moderator: "Модераторы", watcher: "Участники" };

/** The people of one role: who is in, a field, and whom it finds. */
export function ConferenceMemberEditor({
  role,
  members,
  nameOf,
  search,
  taken = members,
  none,
  removeTitle,
  onAdd,
  onRemove,
  children,
}: Props) {
  const list = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const isTaken = isAmong(taken);
  const found = search.found[role];
  useEffect(() => {
    if (!found) return;
    bringIntoSight(list.current);
    // In a low window there is no room for both.
    bringIntoSight(field.current);
  }, [found]);
  const offered = found?.filter((person) => !isTaken(person)) ?? [];
  return (
    <section className="member-editor" aria-label={ROLE_LABELS[role]}>
      <header>
        <h4>{ROLE_LABELS[role]}</h4>
        {children}
      </header>
      {members.length === 0 ? (
        <p className="note">{none}</p>
      ) : (
        <div className="row">
          {members.map((member) => (
            <Token
              key={member.id}
              name={nameOf(member)}
              title={removeTitle}
              onRemove={() => onRemove(member)}
            />
          ))}
        </div>
      )}
      <SearchField
        ref={field}
        placeholder="Найти участника по имени или email"
        value={search.texts[role] ?? ""}
        onChange={(text) => search.type(role, text)}
      />
      {(offered.length > 0 || found?.length === 0) && (
        <div ref={list}>
          <Candidates
            people={offered}
            onAdd={(person) => {
              onAdd(person);
              // The next one is typed at once.
              field.current?.focus();
            }}
          />
        </div>
      )}
    </section>
  );
}
