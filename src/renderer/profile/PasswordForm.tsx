/*
 * Asks for the current password and twice for the new one, checks them and sends the change. The
 * typed values come from the parent's `useFields`; this form owns only the state of sending. The
 * checks run before the server call, so a failing one costs no request.
 */
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field } from "../kit/controls/Field.tsx";
import { Form } from "../kit/controls/Form.tsx";
import { SentFields } from "../kit/controls/SentFields.tsx";
import type { useFields } from "../kit/hooks/useFields.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { PasswordField } from "../kit/PasswordField.tsx";
import { callDomain } from "../lib/desktopBridge.ts";

type Props = {
  /** Kept outside: what was typed survives a closed form. */
  fields: ReturnType<typeof useFields<"current" | "next" | "repeated">>;
  /**
   * Called only after the server has accepted the new password; clearing the fields is left to the
   * parent.
   */
  onDone: () => void;
  onCancel: () => void;
};

export function PasswordForm({ fields: { values, field }, onDone, onCancel }: Props) {
  const { isBusy, error, submit } = useSubmit(async () => {
    const { current, next, repeated } = values;
    // The checks go in the order of the fields and stop at the first failure, so one message is
    // shown at a time.
    if (!current) throw new Error("Введите текущий пароль");
    // Seven characters fail and eight pass. Nothing is trimmed, so spaces count.
    if (next.length < 8) throw new Error("Пароль должен быть не короче 8 символов");
    if (next !== repeated) throw new Error("Новые пароли не совпадают");
    // `repeated` has done its work in the check above and is not sent.
    await callDomain("profile.changePassword", { currentPassword: current, newPassword: next });
    onDone();
  });

  return (
    <Form onSubmit={submit}>
      <SentFields busy={isBusy}>
        <Field label="Текущий пароль">
          <PasswordField {...field("current")} autoComplete="current-password" autoFocus />
        </Field>
        <Field label="Новый пароль">
          <PasswordField {...field("next")} autoComplete="new-password" />
        </Field>
        <Field label="Подтвердите новый пароль">
          <PasswordField {...field("repeated")} autoComplete="new-password" />
        </Field>
      </SentFields>
      {error && <ErrorLine>{error}</ErrorLine>}
      <div className="row">
        <Button type="submit" tone="accent" busy={isBusy} busyLabel="Изменение...">
          Сменить пароль
        </Button>
        <Button disabled={isBusy} onClick={onCancel}>
          Отмена
        </Button>
      </div>
    </Form>
  );
}
