import type { ServiceUser } from "../../domain/services/client/users.ts";
import { Avatar } from "../kit/controls/Avatar.tsx";
import { Badge } from "../kit/controls/Badge.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { formatRuDate } from "../lib/format.ts";
import { initialsOf } from "./personText.ts";
import "./IdentityCard.css";

export function IdentityCard({ user, error }: { user: ServiceUser | undefined; error: string | null }) {
  return (
    <div className="identity">
      {error ? (
        <ErrorLine>{error}</ErrorLine>
      ) : user ? (
        <Identity user={user} />
      ) : (
        <p className="note">Загрузка…</p>
      )}
    </div>
  );
}

function Identity({ user }: { user: ServiceUser }) {
  const since = formatRuDate(user.created);
  return (
    <>
      <Avatar name={user.name} email={user.email} initials={initialsOf(user)} size={56} />
      <div className="identity-text">
        <b>{user.name || "Без имени"}</b>
        <span className="note">
          {[user.email, since && `В системе с ${since}`].filter(Boolean).join(" · ")}
        </span>
      </div>
      {user.is_admin && <Badge tone="accent">Администратор</Badge>}
      {user.is_active ? <Badge tone="success">Активен</Badge> : <Badge>Отключён</Badge>}
    </>
  );
}
