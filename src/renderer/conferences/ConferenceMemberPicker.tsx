/*
 * Shows a window for choosing several people of the group for one role. A first page of people is
 * read on opening, and typing narrows it at once by name and email until the server's own search
 * result takes its place. The window changes no membership itself: a press goes to onAdd, and the
 * new members come back through props.
 */
import { asTyped } from "../../domain/utils/asTyped.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Candidates } from "../kit/controls/Candidates.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { ROLE_LABELS } from "./ConferenceMemberEditor.tsx";
import type { ConferenceMember } from "./conferenceMembers.ts";
import { isAmong, type MemberRole, usePeopleSearch } from "./usePeopleSearch.ts";

type Props = {
  role: MemberRole;
  /** Those who have the role already. */
  members: readonly ConferenceMember[];
  /** Why nobody was added. */
  error: string | null;
  onAdd: (person: ConferenceMember) => void;
  onClose: () => void;
};

/**
 * Limits both the first page and the search, so neither list is longer than the other may be.
 */
const MANY_PEOPLE = 50;

/**
 * Kept outside the component so that each render hands useLiveData the same function.
 */
const readGroup = () => callDomain("chat.searchUsers", { q: "", limit: MANY_PEOPLE });

/** The people of the group. A press adds one, and the list stays open for the next. */
export function ConferenceMemberPicker({ role, members, error, onAdd, onClose }: Props) {
  const group = useLiveData(readGroup);
  const search = usePeopleSearch({ restMs: 300, limit: MANY_PEOPLE });
  const text = search.texts[role] ?? "";
  // Lowercased because the names and emails are compared in lower case. An empty text is part of
  // any string, so it lets everybody through.
  const wanted = asTyped(text).toLowerCase();

  return (
    <ModalFrame
      title={`${ROLE_LABELS[role]} — выбрать из группы`}
      label="Выбор пользователей группы"
      width={460}
      grows
      closeOnBackdrop={false}
      onClose={onClose}
      aside={error && <ErrorLine>{error}</ErrorLine>}
      actions={
        <Button title="Закрыть окно выбора" onClick={onClose}>
          Готово
        </Button>
      }
    >
      <SearchField
        autoFocus
        placeholder="Поиск по имени или email"
        value={text}
        onChange={(typed) => search.type(role, typed)}
      />
      <LoadState {...group} inline loading={<Loading rows={6} rowHeight={46} />}>
        {(everybody) => {
          // Until the server has searched all of the group, those who are known here are.
          const shown =
            search.found[role] ??
            everybody.filter(({ name, email }) =>
              `${name ?? ""} ${email ?? ""}`.toLowerCase().includes(wanted),
            );
          // Those who have the role stay in the list and are told apart by isAdded, unlike in the
          // editor, which leaves them out.
          return <Candidates tall people={shown} isAdded={isAmong(members)} onAdd={onAdd} />;
        }}
      </LoadState>
    </ModalFrame>
  );
}
