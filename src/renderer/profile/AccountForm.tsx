/*
 * Edits the name and e-mail and sends only what differs from the values the form was opened with.
 * `useFields` holds the typed values, `changedFields` compares them with that start, and the same
 * difference goes first to the server and then to `onSaved`.
 */
import { useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { Form } from "../kit/controls/Form.tsx";
import { SentFields } from "../kit/controls/SentFields.tsx";
import { EmailField } from "../kit/EmailField.tsx";
import { useFields } from "../kit/hooks/useFields.ts";
import { changedFields } from "../kit/hooks/useRowEdit.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { callDomain } from "../lib/desktopBridge.ts";

export type AccountFields = { name: string; email: string };

/**
 * `onSaved` hears the changed fields only, so the receiver has to merge them into what it already
 * shows.
 */
type Props = AccountFields & { onSaved: (changed: Partial<AccountFields>) => void; onCancel: () => void };

export function AccountForm({ name, email, onSaved, onCancel }: Props) {
  // State without a setter freezes the first props: if the parent passes a newer name while the
  // form is open, the comparison still uses the old start.
  const [before] = useState({ name, email });
  const { values, field } = useFields(before);
  const { isBusy, error, submit } = useSubmit(async () => {
    const changed = changedFields(values, before);
    await callDomain("profile.update", changed);
    // Reached only after the server call has succeeded; a rejected call leaves the form open.
    onSaved(changed);
  });

  return (
    <Form onSubmit={submit}>
      <h3>Имя и email</h3>
      <SentFields busy={isBusy}>
        <Field label="Имя">
          <TextInput {...field("name")} placeholder="Анна Иванова" autoFocus />
        </Field>
        <EmailField {...field("email")} />
      </SentFields>
      {error && <ErrorLine>{error}</ErrorLine>}
      <div className="row">
        <Button type="submit" tone="accent" busy={isBusy} busyLabel="Сохраняем…">
          Сохранить
        </Button>
        <Button disabled={isBusy} onClick={onCancel}>
          Отмена
        </Button>
      </div>
    </Form>
  );
}
