/*
 * Asks for a name, an email and a password and creates a user from them. The field values go into
 * the request as they are, and useSubmit wraps the call, supplying the busy state that locks the
 * buttons and the error shown below the fields.
 */
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { EmailField } from "../kit/EmailField.tsx";
import { useFields } from "../kit/hooks/useFields.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { PasswordField } from "../kit/PasswordField.tsx";
import { callDomain } from "../lib/desktopBridge.ts";

type Props = { onDone: () => void; onCancel: () => void };

export function NewUserModal({ onDone, onCancel }: Props) {
  // These keys are also the payload of `users.create`, so renaming one changes the request and not
  // just the form.
  const { values, field } = useFields({ name: "", email: "", password: "" });
  const { isBusy, error, submit } = useSubmit(async () => {
    await callDomain("users.create", values);
    // Reached only when the call succeeds. UsersScreen closes the dialog and reloads its list
    // here, so a rejected call leaves the dialog open.
    onDone();
  });

  return (
    <ModalFrame
      title="Новый пользователь"
      closeOnEscape={false}
      busy={isBusy}
      onClose={onCancel}
      onSubmit={submit}
      actions={
        <>
          <Button disabled={isBusy} onClick={onCancel}>
            Отмена
          </Button>
          <Button type="submit" tone="accent" busy={isBusy} busyLabel="Создаём…">
            Создать
          </Button>
        </>
      }
    >
      <Field label="Имя">
        <TextInput {...field("name")} autoFocus />
      </Field>
      <EmailField {...field("email")} />
      <Field label="Пароль">
        <PasswordField {...field("password")} autoComplete="new-password" />
      </Field>
      {error && <ErrorLine>{error}</ErrorLine>}
    </ModalFrame>
  );
}
