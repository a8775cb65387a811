import type { ServiceUser } from "../../domain/services/client/users.ts";
import { Avatar } from "../kit/controls/Avatar.tsx";
import { Badge } from "../kit/controls/Badge.tsx";
import { RoleBadge } from "../kit/RoleBadge.tsx";
import { formatRuDate } from "../lib/format.ts";
import "./UserRow.css";

type Props = { user: ServiceUser; isSelf: boolean; onEdit: () => void };

export function UserRow({ user, isSelf, onEdit }: Props) {
  const { name, email, is_active, is_admin, role, created } = user;
  const content = (
    <>
      <Avatar name={name} email={email} size={36} />
      <span className="user-text">
        <span className="user-name">
          <b>{name || "Без имени"}</b>
          {isSelf && <Badge tone="success">это вы</Badge>}
          {!is_active && <Badge tone="warning">отключён</Badge>}
        </span>
        <span className="note">
          {[email, created && `с ${formatRuDate(created)}`].filter(Boolean).join(" · ")}
        </span>
      </span>
      <RoleBadge role={role} isAdmin={is_admin} />
    </>
  );

  return (
    <li className={is_active ? "user" : "user inactive"}>
      {isSelf ? (
        <div className="user-row" title="Это вы — свои данные меняются в «Мой профиль»">
          {content}
        </div>
      ) : (
        <button type="button" className="user-row" title="Редактировать пользователя" onClick={onEdit}>
          {content}
        </button>
      )}
    </li>
  );
}
