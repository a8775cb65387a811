/*
 * Asks for a group's link, email and password and connects it. `useFields` holds what is typed,
 * `useConnect` does the connecting, and `useSubmit` wraps the call and supplies the busy state and
 * the error that `FormCard` shows.
 */
import { Button } from "../kit/controls/Button.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { useFields } from "../kit/hooks/useFields.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { PasswordField } from "../kit/PasswordField.tsx";
import { FormCard } from "./FormCard.tsx";
import { GroupLinkField } from "./GroupLinkField.tsx";
import { useConnect } from "./useConnect.tsx";

type Props = { onDone: () => void; onCancel: () => void };

/** Connects a group beside those already connected. */
export function ConnectGroupForm({ onDone, onCancel }: Props) {
  const { values, field } = useFields({ link: "", email: "", password: "" });
  const { connect, question } = useConnect();
  const { isBusy, error, submit } = useSubmit(async () => {
    // `onDone` runs only when `connect` gives a result. Without one, or after an error, the form
    // stays open.
    if (await connect(values)) onDone();
  });

  // The `question` of `useConnect` stands beside the form and not in it, so it is no part of what
  // the form submits.
  return (
    <>
      <FormCard
        title="Подключить группу"
        busy={isBusy}
        error={error}
        onSubmit={submit}
        fields={
          <>
            <GroupLinkField {...field("link")} />
            <Field label="Email">
              <TextInput {...field("email")} type="email" />
            </Field>
            <Field label="Пароль">
              <PasswordField {...field("password")} />
            </Field>
          </>
        }
      >
        <div className="form-card-actions">
          <Button type="submit" tone="accent" busy={isBusy} busyLabel="Подключаем…">
            Подключить
          </Button>
          <Button disabled={isBusy} onClick={onCancel}>
            Отмена
          </Button>
        </div>
      </FormCard>
      {question}
    </>
  );
}
