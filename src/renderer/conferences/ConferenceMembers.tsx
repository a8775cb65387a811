/*
 * Shows the moderators and watchers of a conference, as short lists or as editors, and adds or
 * removes people. What is drawn is the saved membership with the changes still waiting for an
 * answer laid over it, so a press shows at once. A change lives in the changes state until its
 * call ends; then it is dropped, or replaced by a refusal with its message. The editors and the
 * picker window use the same lists and the same add function.
 */
import { useState } from "react";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { Block } from "../kit/Block.tsx";
import { Avatar } from "../kit/controls/Avatar.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Icon } from "../kit/Icon.tsx";
import { avatarInitials } from "../lib/avatar.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { ConferenceMemberEditor, ROLE_LABELS } from "./ConferenceMemberEditor.tsx";
import { ConferenceMemberPicker } from "./ConferenceMemberPicker.tsx";
import { participantsCountText } from "./conferenceLabels.ts";
import {
  type ConferenceMember,
  conferenceMemberLabel,
  conferenceMembersOf,
  memberName,
} from "./conferenceMembers.ts";
import type { ConferenceCommands } from "./useConference.ts";
import { type MemberRole, usePeopleSearch } from "./usePeopleSearch.ts";
import "./ConferenceMembers.css";

type Props = { conference: ConferenceRow; commands: ConferenceCommands };
/**
 * Without refusal the change is waiting and counts in the lists; with it the change counts only as
 * a message.
 */
type Change = { role: MemberRole; person: ConferenceMember; isIn: boolean; refusal?: string };

const MANY_MEMBERS = 5;

/** Who leads the conference and who is invited. */
export function ConferenceMembers({ conference, commands }: Props) {
  const [isEditing, setIsEditing] = useState(false);
  // Null means that the picker is closed. While it is open the errors are shown in it and not
  // under the block.
  const [pickedRole, setPickedRole] = useState<MemberRole | null>(null);
  // One search serves both editors, as texts and results are kept by role.
  const search = usePeopleSearch();
  /** What the server has not answered yet is shown as done, and what it has refused as a message that stays. */
  const [changes, setChanges] = useState<readonly Change[]>([]);
  const refusals = changes.filter(({ refusal }) => refusal);
  // Changes still waiting are kept, or people would jump back in the lists before the server has
  // answered.
  const forgetRefusals = () => setChanges((old) => old.filter(({ refusal }) => !refusal));
  const error = refusals.map(({ person, refusal }) => `${memberName(person)}: ${refusal}`).join("; ");
  const saved = conferenceMembersOf(conference);
  // Computed anew on each render from the saved members, so undoing a refused change takes no
  // code: the list simply no longer counts it.
  const moderators = withChanges(saved.moderators, "moderator", changes);
  const watchers = withChanges(saved.watchers, "watcher", changes);
  const roles: [MemberRole, ConferenceMember[]][] = [
    ["moderator", moderators],
    ["watcher", watchers],
  ];

  async function change(role: MemberRole, person: ConferenceMember, isIn: boolean) {
    // This very object marks the change in the state, and it is found again by identity once the
    // call has ended. A copy would never match and would stay in the lists.
    const made = { role, person, isIn };
    // A new try for a person clears that person's old refusals, whatever the role. Refusals about
    // others and changes under way stay.
    setChanges((old) => [...old.filter((other) => !other.refusal || other.person.id !== person.id), made]);
    const command = isIn ? "conf.memberAdd" : "conf.memberRemove";
    // Stays empty on success and gets one entry on failure.
    const refused: Change[] = [];
    await commands.change("members", () =>
      callDomain(command, { id: conference.id, userId: person.id, role }).catch((error) => {
        // Caught here, inside the command, to keep the message together with the person it
        // concerns.
        refused.push({ ...made, refusal: errorMessage(error) });
      }),
    );
    // Puts the contents of refused in the place of the change: nothing on success, the refusal on
    // failure. From here on the person is shown only if the saved lists say so.
    setChanges((old) => old.flatMap((other) => (other === made ? refused : other)));
  }
  const add = (role: MemberRole, person: ConferenceMember) => {
    // Empties the role's search field, so that the next name can be typed right away.
    search.type(role, "");
    change(role, person, true);
  };

  return (
    <Block
      title="Участники"
      beside={<span className="note tabular">{moderators.length + watchers.length}</span>}
      commands={
        <Button
          tone="ghost"
          small
          aria-label="Изменить участников"
          aria-expanded={isEditing}
          title={isEditing ? "Свернуть к краткому списку" : "Добавить или убрать участников"}
          onClick={() => {
            // Old messages go on both opening and closing the editors.
            forgetRefusals();
            setIsEditing(!isEditing);
          }}
        >
          {isEditing ? "Свернуть" : "Изменить"}
        </Button>
      }
    >
      <div className={isEditing ? "member-groups editing" : "member-groups"}>
        {roles.map(([role, members]) =>
          isEditing ? (
            <ConferenceMemberEditor
              key={role}
              role={role}
              members={members}
              nameOf={conferenceMemberLabel}
              search={search}
              none={NOBODY[role]}
              removeTitle="Убрать из участников видеоконференции"
              onAdd={(person) => add(role, person)}
              onRemove={(member) => change(role, member, false)}
            >
              <Button
                tone="ghost"
                small
                icon="users"
                title="Открыть список людей группы и отметить нужных"
                onClick={() => {
                  // The picker shows why somebody was not added, and nobody was asked for yet.
                  forgetRefusals();
                  commands.forgetError();
                  setPickedRole(role);
                }}
              >
                Выбрать из группы
              </Button>
            </ConferenceMemberEditor>
          ) : (
            <ConferenceMemberGroup key={role} role={role} members={members} />
          ),
        )}
      </div>
      {error && !pickedRole && <ErrorLine>{error}</ErrorLine>}
      {pickedRole && (
        <ConferenceMemberPicker
          role={pickedRole}
          members={pickedRole === "moderator" ? moderators : watchers}
          error={error}
          onAdd={(person) => add(pickedRole, person)}
          onClose={() => setPickedRole(null)}
        />
      )}
    </Block>
  );
}

/**
 * Lays the waiting changes of one role over its members, in the order they were made. With A and B
 * saved, adding C and removing A gives B and C.
 */
function withChanges(members: ConferenceMember[], role: MemberRole, changes: readonly Change[]) {
  return changes
    .filter((change) => change.role === role && !change.refusal)
    .reduce((old, { person, isIn }) => {
      // Taking the person out first serves both cases: it is the whole of a removal, and it keeps
      // an addition from listing somebody twice when the saved list already has them.
      const others = old.filter(({ id }) => id !== person.id);
      return isIn ? [...others, person] : others;
    }, members);
}

/**
 * Used by both views of a role, the editor and the short list.
 */
const NOBODY: Record<MemberRole, string> = {
  moderator: "Модераторы не назначены",
  watcher: "Участники не назначены",
};

/**
 * The short, read-only view of one role. The heading counts all members, while the list stops at
 * MANY_MEMBERS until it is unfolded: of seven people five are shown with a button for all 7, and
 * of exactly five all are shown with no button.
 */
function ConferenceMemberGroup({ role, members }: { role: MemberRole; members: ConferenceMember[] }) {
  // Each role unfolds by itself, and opening the editors resets it, since they take the place of
  // this component.
  const [isWhole, setIsWhole] = useState(false);
  return (
    <section>
      <h3>
        <Icon name={role === "moderator" ? "shieldCheck" : "users"} size={13} />
        {ROLE_LABELS[role]} {members.length}
      </h3>
      {members.length === 0 && <p className="note">{NOBODY[role]}</p>}
      <ul>
        {(isWhole ? members : members.slice(0, MANY_MEMBERS)).map((member) => (
          <li key={member.id}>
            <Avatar
              name={memberName(member)}
              initials={avatarInitials(member)}
              title={conferenceMemberLabel(member)}
              size={28}
            />
            <span className="two-lines">
              <span className="ellipsis">{memberName(member)}</span>
              {member.name && member.email && <span className="note ellipsis">{member.email}</span>}
            </span>
          </li>
        ))}
      </ul>
      {members.length > MANY_MEMBERS && (
        <Button
          tone="ghost"
          small
          title={
            isWhole
              ? "Свернуть до первых пяти"
              : `Раскройте полный список: ${participantsCountText(members.length)}`
          }
          onClick={() => setIsWhole(!isWhole)}
        >
          {isWhole ? "Свернуть" : `Показать всех (${members.length})`}
        </Button>
      )}
    </section>
  );
}
