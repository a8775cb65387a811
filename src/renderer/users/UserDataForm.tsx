import { useState } from "react";
import type { UserResponse } from "../../domain/services/client/users.ts";
import { Button } from "../kit/controls/Button.tsx";
import { DoneLine } from "../kit/controls/DoneLine.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { Form } from "../kit/controls/Form.tsx";
import { SentFields } from "../kit/controls/SentFields.tsx";
import { EmailField } from "../kit/EmailField.tsx";
import { useFields } from "../kit/hooks/useFields.ts";
import { changedFields } from "../kit/hooks/useRowEdit.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { PasswordField } from "../kit/PasswordField.tsx";

type Props = {
  /** Fills the fields once; they then keep what is typed. */
  user: UserResponse;
  isBusy: boolean;
  isSaved: boolean;
  error: string | null;
  /** Gets what was changed, and tells whether it was saved. */
  onSave: (changed: { name?: string; email?: string; newPassword?: string }) => Promise<boolean>;
};

export function UserDataForm({ user, isBusy, isSaved, error, onSave }: Props) {
  const [saved, setSaved] = useState({ name: user.name ?? "", email: user.email ?? "", newPassword: "" });
  const { values, field } = useFields(saved);

  // The mark of a role that was saved must not stand for a password that wasn't.
  const isUntouched = Object.keys(changedFields(values, saved)).length === 0;

  // Only while these are sent: a role is saved beside them, and holds nobody up who types here.
  const { isBusy: isSending, submit } = useSubmit(async () => {
    if (await onSave(changedFields(values, { ...saved, newPassword: "" }))) setSaved(values);
  });

  return (
    <Form onSubmit={submit}>
      <h3>Данные и пароль</h3>
      <SentFields busy={isSending}>
        <Field label="Имя">
          <TextInput {...field("name")} />
        </Field>
        <EmailField {...field("email")} />
        <Field label="Новый пароль (необязательно)">
          <PasswordField {...field("newPassword")} autoComplete="new-password" />
        </Field>
      </SentFields>
      {error && <ErrorLine>{error}</ErrorLine>}
      {/* A saved role must not move the button from under the hand. */}
      <div className="row">
        <Button type="submit" tone="accent" busy={isBusy} busyLabel="Сохраняем…">
          Сохранить
        </Button>
        {isSaved && isUntouched && <DoneLine>Сохранено</DoneLine>}
      </div>
    </Form>
  );
}
