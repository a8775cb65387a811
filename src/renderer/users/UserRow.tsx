/*
 * Draws the content of one line in the user list: avatar, name, badges for oneself and for a
 * disabled account, details and role. It keeps no state and handles no clicks; the surrounding
 * list does that.
 */
import type { UserResponse } from "../../domain/services/client/users.ts";
import { Avatar } from "../kit/controls/Avatar.tsx";
import { Badge } from "../kit/controls/Badge.tsx";
import { RoleBadge } from "../kit/RoleBadge.tsx";
import { formatRuDate } from "../lib/format.ts";
import "./UserRow.css";

export function UserRow({ user, isSelf }: { user: UserResponse; isSelf: boolean }) {
  const { name, email, is_active, is_admin, role, created } = user;
  // A missing part takes its separator with it: without an email only the date is left, and
  // without both the line is empty.
  const details = [email, created && `с ${formatRuDate(created)}`].filter(Boolean).join(" · ");
  return (
    <>
      <Avatar name={name} email={email} size={26} />
      <span className="user-name">
        <b className="ellipsis">{name || "Без имени"}</b>
        {isSelf && <Badge tone="success">это вы</Badge>}
        {!is_active && <Badge tone="warning">отключён</Badge>}
      </span>
      <span className="note ellipsis">{details}</span>
      <span className="user-role">
        <RoleBadge role={role} isAdmin={is_admin} />
      </span>
    </>
  );
}
