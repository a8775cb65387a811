/*
 * Lists the users of the group and opens the dialogs that add or edit one. Users and roles are
 * loaded apart from each other. After a change the dialogs call for a reload, so the rows come
 * from the server and are not patched here. The row of the signed-in user opens nothing, as one's
 * own data is changed in the profile.
 */
import { useState } from "react";
import type { UserResponse } from "../../domain/services/client/users.ts";
import { Button } from "../kit/controls/Button.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { Rows } from "../kit/rows/Rows.tsx";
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
  me: Pick<UserResponse, "id"> | null;
  onBack: () => void;
  onHome: () => void;
};

/**
 * Both readers stand outside the component, so useLiveData gets the same function on each render.
 */
const readUsers = () => callDomain("users.list", {});
const readRoles = () => callDomain("roles.list");
/**
 * Shared by the placeholder and the real rows, so that a line keeps its height when the data
 * arrives: six placeholder rows stand for 6 × 40 = 240.
 */
const ROW_HEIGHT = 40;

/** The members of the group, for its administrators. */
export function UsersScreen({ me, onBack, onHome, ...sections }: Props) {
  // The whole result is spread into LoadState, and its `reload` also serves the header button and
  // both dialogs.
  const users = useLiveData(readUsers);
  // The list doesn't wait for the roles. Without them the edit dialog still opens, and UserAccess
  // adds the user's own role to the empty options.
  const { data: roles = [] } = useLiveData(readRoles);
  // Holds the record as it was when its row was clicked. A reload brings new objects into the list
  // but leaves this one alone, so the open dialog keeps its user and the comparison by identity in
  // `onClose` holds.
  const [editedUser, setEditedUser] = useState<UserResponse | null>(null);
  // Kept apart from the edited user, as the dialog for a new one has no record to start from.
  const [isAdding, setIsAdding] = useState(false);

  return (
    <div className="screen listing">
      <ScreenHeader
        title="Пользователи"
        onBack={onBack}
        actions={
          <>
            <IconButton
              icon="refreshCw"
              size={14}
              label="Обновить список"
              title="Обновить список с сервера"
              onClick={users.reload}
            />
            <Button tone="accent" onClick={() => setIsAdding(true)}>
              + Добавить пользователя
            </Button>
          </>
        }
      >
        <SectionLinks {...sections} />
        <GroupsHomeButton onHome={onHome} />
      </ScreenHeader>
      <LoadState
        {...users}
        loading={
          <div className="users-to-come">
            <Loading rows={6} rowHeight={ROW_HEIGHT} />
          </div>
        }
        empty={<EmptyState icon="users">Пользователей нет</EmptyState>}
      >
        {(list) => (
          <Rows
            className="users"
            label="Пользователи"
            rows={list}
            keyOf={({ id }) => id}
            rowHeight={ROW_HEIGHT}
            classOf={({ is_active }) => (is_active ? undefined : "inactive")}
            opener={(user) =>
              user.id === me?.id
                ? { "aria-disabled": true, title: "Это вы — свои данные меняются в «Мой профиль»" }
                : { title: "Редактировать пользователя", onClick: () => setEditedUser(user) }
            }
          >
            {(user) => <UserRow user={user} isSelf={user.id === me?.id} />}
          </Rows>
        )}
      </LoadState>
      {editedUser && (
        <UserEditModal
          user={editedUser}
          roles={roles}
          onDone={users.reload}
          // A deletion may end when its dialog was closed long ago and another user is open.
          onClose={() => setEditedUser((open) => (open === editedUser ? null : open))}
        />
      )}
      {isAdding && (
        <NewUserModal
          onDone={() => {
            // The dialog goes at once and doesn't wait for the list to be read.
            setIsAdding(false);
            // The new user appears only through this reload, since the answer of `users.create` is
            // not passed on.
            users.reload();
          }}
          onCancel={() => setIsAdding(false)}
        />
      )}
    </div>
  );
}
