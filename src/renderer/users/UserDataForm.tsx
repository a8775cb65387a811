import type { UserResponse } from "../../domain/services/client/users.ts";
import { Button } from "../kit/controls/Button.tsx";
import { DoneLine } from "../kit/controls/DoneLine.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { Form } from "../kit/controls/Form.tsx";
import { EmailField } from "../kit/EmailField.tsx";
import { useFields } from "../kit/hooks/useFields.ts";
import { PasswordField } from "../kit/PasswordField.tsx";

type Props = {
  /** Fills the fields once; they then keep what is typed. */
  user: UserResponse;
  isBusy: boolean;
  isSaved: boolean;
  error: string | null;
  onSave: (fields: { name: string; email: string; newPassword?: string }) => void;
};

export function UserDataForm({ user, isBusy, isSaved, error, onSave }: Props) {
  const { values, field } = useFields({ name: user.name ?? "", email: user.email ?? "", newPassword: "" });
  return (
    <Form onSubmit={() => onSave({ ...values, newPassword: values.newPassword || undefined })}>
      <h3>Данные и пароль</h3>
      <Field label="Имя">
        <TextInput {...field("name")} />
      </Field>
      <EmailField {...field("email")} />
      <Field label="Новый пароль (необязательно)">
        <PasswordField {...field("newPassword")} autoComplete="new-password" />
      </Field>
      {error && <ErrorLine>{error}</ErrorLine>}
      {isSaved && <DoneLine>Сохранено</DoneLine>}
      <Button type="submit" tone="accent" busy={isBusy} busyLabel="Сохраняем…">
        Сохранить
      </Button>
    </Form>
  );
}
