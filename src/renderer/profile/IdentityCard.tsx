/*
 * Sums up the user in one strip: avatar, name, e-mail, registration date and badges. `LoadState`
 * decides between loading, failure and content, and `Identity` draws the content.
 */
import type { UserResponse } from "../../domain/services/client/users.ts";
import { Avatar } from "../kit/controls/Avatar.tsx";
import { Badge } from "../kit/controls/Badge.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import type { LiveData } from "../kit/useLiveData.ts";
import { formatRuDate } from "../lib/format.ts";
import { initialsOf } from "./personText.ts";
import "./IdentityCard.css";

/**
 * The props are the live data itself and are spread on to `LoadState`, so the caller spreads its
 * own in the same way.
 */
export function IdentityCard(account: LiveData<UserResponse>) {
  return (
    <div className="identity">
      <LoadState {...account} loading={<p className="note">Загрузка…</p>} inline>
        {(user) => <Identity user={user} />}
      </LoadState>
    </div>
  );
}

function Identity({ user }: { user: UserResponse }) {
  // An empty date drops out of the line below together with its words, and the separator appears
  // only when an e-mail stands beside it.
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
