/*
 * Shows the user's record as facts and swaps them for `AccountForm` while it is being edited. The
 * record itself belongs to the parent: a save is reported upwards through `onSaved`, and the new
 * values come back down as `user`. Only the state of the form and the "saved" line live here.
 */
import { useState } from "react";
import type { UserResponse } from "../../domain/services/client/users.ts";
import { Button } from "../kit/controls/Button.tsx";
import { DoneLine } from "../kit/controls/DoneLine.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Fact, Facts } from "../kit/Facts.tsx";
import { formatRuDate } from "../lib/format.ts";
import { type AccountFields, AccountForm } from "./AccountForm.tsx";
import { ProfileSection } from "./ProfileSection.tsx";
import { roleLabel } from "./personText.ts";

type Props = {
  user: UserResponse | undefined;
  error: string | null;
  onSaved: (changed: Partial<AccountFields>) => void;
};

/**
 * `user` is looked at first, so an error that arrives beside a known user is not shown; with
 * neither of the two the section says it is loading.
 */
export function AccountSection({ user, error, onSaved }: Props) {
  return (
    <ProfileSection title="Информация о пользователе" subtitle="Только чтение">
      {user ? (
        <Account user={user} onSaved={onSaved} />
      ) : error ? (
        <ErrorLine>{error}</ErrorLine>
      ) : (
        <p className="account-to-come note">Загрузка…</p>
      )}
    </ProfileSection>
  );
}

function Account({ user, onSaved }: { user: UserResponse; onSaved: Props["onSaved"] }) {
  /** Null until the form was open for the first time. */
  const [isEditing, setIsEditing] = useState<boolean | null>(null);
  // Kept apart from `isEditing`, because a cancelled form also ends with `isEditing` false but
  // must not claim that anything was saved.
  const [isSaved, setIsSaved] = useState(false);

  if (isEditing) {
    return (
      <AccountForm
        name={user.name ?? ""}
        email={user.email ?? ""}
        onSaved={(changed) => {
          // The form is closed here and not by the form itself, which only reports that the server
          // took the change.
          setIsEditing(false);
          setIsSaved(true);
          onSaved(changed);
        }}
        onCancel={() => setIsEditing(false)}
      />
    );
  }
  return (
    <>
      <Facts>
        <Fact name="Имя">{user.name || "—"}</Fact>
        <Fact name="Email">{user.email || "—"}</Fact>
        <Fact name="Роль">{roleLabel(user)}</Fact>
        <Fact name="Статус">{user.is_active ? "Активен" : "Отключён"}</Fact>
        <Fact name="Дата регистрации">{formatRuDate(user.created) || "—"}</Fact>
      </Facts>
      {isSaved && <DoneLine>Сохранено</DoneLine>}
      <Button
        // The focus comes back from the closed form.
        autoFocus={isEditing === false}
        onClick={() => {
          setIsEditing(true);
          // The line about the last save goes away once a new edit begins, so cancelling that edit
          // does not bring it back.
          setIsSaved(false);
        }}
      >
        Изменить
      </Button>
    </>
  );
}
