/*
 * Edits one user in two columns: a form for the data, and controls for role, access, deletion and
 * the sign-in link. Changes from both columns pass through one function, which holds the shared
 * busy, saved and error state, reads the record again and tells the caller. The card and the
 * access controls show that fresh record, while the form starts from the one the dialog was opened
 * with. Deletion takes a path of its own, since it ends by closing the dialog.
 */
import { useState } from "react";
import type { RoleResponse, UserResponse } from "../../domain/services/client/users.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { Avatar } from "../kit/controls/Avatar.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { RoleBadge } from "../kit/RoleBadge.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { LoginLinkModal } from "./LoginLinkModal.tsx";
import { UserAccess } from "./UserAccess.tsx";
import { UserDataForm } from "./UserDataForm.tsx";
import "./UserEditModal.css";

type Props = {
  user: UserResponse;
  roles: RoleResponse[];
  /** The user was changed or deleted. */
  onDone: () => void;
  onClose: () => void;
};

/**
 * Each new state is built on this, so an earlier error or saved mark goes away as soon as the next
 * action starts.
 */
const RESTING = { isBusy: false, isSaved: false, error: null };

export function UserEditModal({ user, roles, onDone, onClose }: Props) {
  // Begins as the row from the list and is replaced after a change, so the toggles act on the
  // flags the server gave last.
  const [shown, setShown] = useState(user);
  const [state, setState] = useState<{ isBusy: boolean; isSaved: boolean; error: string | null }>(RESTING);
  // One value for both dialogs, so they can't be open together.
  const [openDialog, setOpenDialog] = useState<"delete" | "link" | null>(null);

  /** Tells whether the change was made. */
  async function run(change: Promise<unknown>) {
    // The request is already on its way here: callers pass a started promise, not a function to
    // call.
    setState({ ...RESTING, isBusy: true });
    try {
      await change;
      // A missing answer leaves the old record on view; the list is read again in any case.
      const fresh = await callDomain("users.get", { userId: user.id }).catch(() => null);
      if (fresh) setShown(fresh);
      // Busy lasts through the second read as well, so the access controls unlock only once the
      // new record, if one came, is on view.
      setState({ ...RESTING, isSaved: true });
      onDone();
      return true;
    } catch (error) {
      setState({ ...RESTING, error: errorMessage(error) });
      // Failure is returned and not thrown: UserAccess then puts the old role back into its
      // select, and UserDataForm goes on treating its fields as unsaved.
      return false;
    }
  }

  // The toggle calls send the flag as it is now, not the one wanted: for an active user
  // `users.toggleActive` gets `isActive: true`.
  const { is_active: isActive, is_admin: isAdmin } = shown;

  // Doesn't use `run`, which would ask for the record of a user just deleted and mark the form as
  // saved.
  async function remove() {
    // The confirmation goes first, so that a failure can be read in the form beneath it.
    setOpenDialog(null);
    setState({ ...RESTING, isBusy: true });
    try {
      await callDomain("users.delete", { userId: user.id });
      // The busy state is not reset on success, because the dialog closes right after. It can also
      // be closed by hand while the request runs, so `onClose` may come a second time.
      onDone();
      onClose();
    } catch (error) {
      setState({ ...RESTING, error: errorMessage(error) });
    }
  }

  return (
    <>
      <ModalFrame
        title="Пользователь"
        width={720}
        closeOnEscape={false}
        onClose={onClose}
        actions={<Button onClick={onClose}>Закрыть</Button>}
      >
        <div className="user-card">
          <Avatar name={shown.name} email={shown.email} size={44} />
          <div>
            <b>{shown.name || "Без имени"}</b>
            {shown.email && <span className="note">{shown.email}</span>}
          </div>
          <RoleBadge role={shown.role} isAdmin={shown.is_admin} />
        </div>
        <div className="user-columns">
          <UserDataForm
            {...state}
            user={user}
            onSave={(fields) => run(callDomain("users.patch", { userId: user.id, ...fields }))}
          />
          <UserAccess
            user={shown}
            roles={roles}
            isBusy={state.isBusy}
            onSetRole={(roleId) => run(callDomain("users.setRole", { userId: user.id, roleId }))}
            onToggleActive={() => run(callDomain("users.toggleActive", { userId: user.id, isActive }))}
            onToggleAdmin={() => run(callDomain("users.toggleAdmin", { userId: user.id, isAdmin }))}
            onDelete={() => setOpenDialog("delete")}
            onInvite={() => setOpenDialog("link")}
          />
        </div>
      </ModalFrame>
      {openDialog === "delete" && (
        <ConfirmDialog
          title="Удалить пользователя?"
          text={`Пользователь «${user.name || user.email}» будет удалён из группы.`}
          onConfirm={remove}
          onCancel={() => setOpenDialog(null)}
        />
      )}
      {openDialog === "link" && <LoginLinkModal user={user} onClose={() => setOpenDialog(null)} />}
    </>
  );
}
