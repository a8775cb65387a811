/*
 * Lets the user gather moderators and watchers before the conference exists. The lists belong to
 * the parent: they come in as props, and each addition or removal goes back through `onChange`.
 * Only the open state of the fold and the search are held here, and both editors share that one
 * search.
 */
import { useState } from "react";
import { Fold } from "../kit/controls/Fold.tsx";
import { ConferenceMemberEditor } from "./ConferenceMemberEditor.tsx";
import { type ConferenceMember, memberName } from "./conferenceMembers.ts";
import { usePeopleSearch } from "./usePeopleSearch.ts";

/** The people of a conference that is not there yet. */
export type NewMembers = { moderators: ConferenceMember[]; watchers: ConferenceMember[] };

type Props = NewMembers & { onChange: (changed: Partial<NewMembers>) => void };

export function NewConferenceMembers({ moderators, watchers, onChange }: Props) {
  // The editors exist only while this is true. The search hook is called out here, so folding the
  // section away does not unmount it.
  const [isOpen, setIsOpen] = useState(false);
  const search = usePeopleSearch();
  // Both editors get the joint list as `taken`, whichever role they edit. The title counts it,
  // too: 2 moderators and 3 watchers give (5).
  const everybody = [...moderators, ...watchers];
  const roles = [
    {
      role: "moderator",
      none: "Кроме вас — никто",
      members: moderators,
      // Sends only the list that changed, so the parent must merge the object into what it holds;
      // replacing everything would lose the watchers.
      setMembers: (moderators: ConferenceMember[]) => onChange({ moderators }),
    },
    {
      role: "watcher",
      none: "Участники не выбраны",
      members: watchers,
      setMembers: (watchers: ConferenceMember[]) => onChange({ watchers }),
    },
  ] as const;

  return (
    <>
      <Fold open={isOpen} onToggle={setIsOpen} title="Выбрать модераторов и участников из списка группы">
        Участники{everybody.length > 0 && ` (${everybody.length})`}
      </Fold>
      {isOpen && (
        <>
          <p className="note">
            Вы сами станете модератором автоматически. Модератор управляет видеоконференцией, участник просто
            приглашён.
          </p>
          {roles.map(({ role, none, members, setMembers }) => (
            <ConferenceMemberEditor
              key={role}
              role={role}
              members={members}
              nameOf={memberName}
              search={search}
              taken={everybody}
              none={none}
              removeTitle="Убрать из списка"
              onAdd={(person) => {
                // A new array is passed because `members` is the parent's own; changing it in
                // place would go unnoticed by React.
                setMembers([...members, person]);
                search.type(role, "");
              }}
              onRemove={(member) => setMembers(members.filter(({ id }) => id !== member.id))}
            />
          ))}
        </>
      )}
    </>
  );
}
