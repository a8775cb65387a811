import { useState } from "react";
import type { RoleResponse, UserResponse } from "../../domain/services/client/users.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Chip } from "../kit/controls/Chip.tsx";
import { Field, Select } from "../kit/controls/Field.tsx";

type Props = {
  /** As the server knows the user now. */
  user: UserResponse;
  roles: RoleResponse[];
  isBusy: boolean;
  /** Tells whether the user has the role now. */
  onSetRole: (roleId: string) => Promise<boolean>;
  onToggleActive: () => void;
  onToggleAdmin: () => void;
  onDelete: () => void;
  onInvite: () => void;
};

/** What the user may do in the group. Everything here takes effect at once. */
export function UserAccess({ user, roles, isBusy, onSetRole, ...actions }: Props) {
  const currentRole = String(user.role?.id ?? "");
  const [chosenRole, setChosenRole] = useState(currentRole);
  // The list of roles may be missing or old; the user's own role is known all the same.
  const isListed = !user.role || roles.some(({ id }) => id === user.role?.id);
  const options = user.role && !isListed ? [user.role, ...roles] : roles;

  async function chooseRole(roleId: string) {
    setChosenRole(roleId);
    // The server has no way to take a role away, only to give another.
    if (!roleId || roleId === currentRole) return;
    if (!(await onSetRole(roleId))) setChosenRole(currentRole);
  }

  return (
    <div className="user-access">
      <section>
        <h3>Роль</h3>
        <Field label="Роль в группе">
          <Select value={chosenRole} disabled={isBusy} onChange={(event) => chooseRole(event.target.value)}>
            <option value="">— без роли —</option>
            {options.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </Select>
        </Field>
      </section>
      <section>
        <h3>Доступ</h3>
        <div className="row">
          <Chip selected={user.is_active} disabled={isBusy} onClick={actions.onToggleActive}>
            {user.is_active ? "Активен — отключить" : "Отключён — включить"}
          </Chip>
          <Chip selected={user.is_admin} disabled={isBusy} onClick={actions.onToggleAdmin}>
            {user.is_admin ? "Админ — снять" : "Назначить админом"}
          </Chip>
        </div>
        <Button tone="ghost-danger" icon="trash2" disabled={isBusy} onClick={actions.onDelete}>
          Удалить пользователя
        </Button>
      </section>
      <section>
        <h3>Приглашение</h3>
        <Button icon="link" disabled={isBusy} onClick={actions.onInvite}>
          Ссылка для входа
        </Button>
        <p className="note">Вход в группу без пароля — по ссылке (откроется в веб-версии).</p>
      </section>
    </div>
  );
}
