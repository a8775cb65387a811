/*
 * Shows a dialog that asks for a new email and password and connects the given group again with
 * them. The short name and the server come from `group` and can't be edited, so only the login
 * changes. `useConnect` may interrupt the submission with a question of its own, which is drawn
 * next to the modal while the submission waits for the answer.
 */
import type { GroupListEntry } from "../../domain/services/groups/GroupManager.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { useFields } from "../kit/hooks/useFields.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { PasswordField } from "../kit/PasswordField.tsx";
import { useConnect } from "./useConnect.tsx";

type Props = { group: GroupListEntry; onDone: () => void; onCancel: () => void };

/** Replaces the stored login of a connected group, which becomes the active one. */
export function ReloginModal({ group, onDone, onCancel }: Props) {
  // A group without a stored email starts with an empty text, which keeps the input controlled.
  const { values, field } = useFields({ email: group.email ?? "", password: "" });
  const { connect, question } = useConnect();
  const { isBusy, error, submit } = useSubmit(async () => {
    const { short_name: shortName, base_url: baseUrl } = group;
    // `connect` gives null when the user declines to forget unsent work. The dialog then stays
    // open with its values, and `onDone` isn't called.
    if (await connect({ shortName, baseUrl, ...values })) onDone();
  });

  return (
    <>
      <ModalFrame
        title="Сменить вход"
        busy={isBusy}
        onClose={onCancel}
        onSubmit={submit}
        actions={
          <>
            <Button disabled={isBusy} onClick={onCancel}>
              Отмена
            </Button>
            <Button type="submit" tone="accent" busy={isBusy} busyLabel="Подключаемся…">
              Сохранить и подключиться
            </Button>
          </>
        }
      >
        <p>
          Группа «{group.display_name || group.short_name}». Введите актуальные email и пароль — они
          сохранятся, и приложение переподключится к группе. Это пригодится, если вы сменили пароль на сайте.
        </p>
        <Field label="Email">
          <TextInput {...field("email")} inputMode="email" autoFocus />
        </Field>
        <Field label="Пароль">
          <PasswordField {...field("password")} />
        </Field>
        {error && <ErrorLine>{error}</ErrorLine>}
      </ModalFrame>
      {question}
    </>
  );
}
