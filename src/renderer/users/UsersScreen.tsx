import { useState } from "react";
import type { ServiceUser } from "../../domain/services/client/users.ts";
import { Button } from "../kit/controls/Button.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { GroupsHomeButton } from "../nav/GroupsHomeButton.tsx";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionLinks, type SectionLinksProps } from "../nav/SectionLinks.tsx";
import { NewUserModal } from "./NewUserModal.tsx";
import { UserEditModal } from "./UserEditModal.tsx";
import { UserRow } from "./UserRow.tsx";
import "./UsersScreen.css";

type Props = SectionLinksProps & {
  /** The signed-in user. */
  me: Pick<ServiceUser, "id"> | null;
  onBack: () => void;
  onHome: () => void;
};

const readUsers = () => callDomain("users.list", {});
const readRoles = () => callDomain("roles.list");

/** The members of the group, for its administrators. */
export function UsersScreen({ me, onBack, onHome, ...sections }: Props) {
  const { data: users, error, reload } = useLiveData(readUsers);
  const { data: roles = [] } = useLiveData(readRoles);
  const [editedUser, setEditedUser] = useState<ServiceUser | null>(null);
  const [isAdding, setIsAdding] = useState(false);

  return (
    <div className="screen">
      <ScreenHeader title="Пользователи" onBack={onBack}>
        <SectionLinks {...sections} />
        <GroupsHomeButton onHome={onHome} />
        <div className="users-actions">
          <IconButton
            icon="refreshCw"
            size={14}
            label="Обновить список"
            title="Обновить список с сервера"
            onClick={reload}
          />
          <Button tone="accent" onClick={() => setIsAdding(true)}>
            + Добавить пользователя
          </Button>
        </div>
      </ScreenHeader>
      <div className="users">
        {error && <ErrorLine>{error}</ErrorLine>}
        {!users && <Loading rows={error ? 0 : 6} rowHeight={56} />}
        {users?.length === 0 && <EmptyState icon="users">Пользователей нет</EmptyState>}
        <ul>
          {users?.map((user) => (
            <UserRow
              key={user.id}
              user={user}
              isSelf={user.id === me?.id}
              onEdit={() => setEditedUser(user)}
            />
          ))}
        </ul>
      </div>
      {editedUser && (
        <UserEditModal
          user={editedUser}
          roles={roles}
          onDone={reload}
          // A deletion may end when its dialog was closed long ago and another user is open.
          onClose={() => setEditedUser((open) => (open === editedUser ? null : open))}
        />
      )}
      {isAdding && (
        <NewUserModal
          onDone={() => {
            setIsAdding(false);
            reload();
          }}
          onCancel={() => setIsAdding(false)}
        />
      )}
    </div>
  );
}
