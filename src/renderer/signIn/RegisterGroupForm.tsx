/*
 * Renders a form for registering a group, keeps what is typed in local state and hands it to the
 * domain process in one call. The inputs are bound through `field`, so `values` holds their
 * current text when the submit button fires. `useSubmit` wraps the request and supplies the busy
 * flag and the error that the card shows. The parent hears of success through `onDone`, and the
 * same card serves both as a whole screen and as a part of one.
 */
import type { ReactNode } from "react";
import { SITE_ADDRESS } from "../../domain/utils/settings.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { useFields } from "../kit/hooks/useFields.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { PasswordField } from "../kit/PasswordField.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { FormCard } from "./FormCard.tsx";
import { SignInPage } from "./SignInPage.tsx";

type Props = {
  onDone: () => void | Promise<void>;
  /**
   * Without this handler no cancel button is drawn.
   */
  onCancel?: () => void;
  /** Stands above the card; only with the standalone form. */
  header?: ReactNode;
  /** A card within a screen instead of a screen of its own. */
  compact?: boolean;
  title?: string;
  submitLabel?: string;
  busyLabel?: string;
  cancelLabel?: string;
};

/** Creates a new group on a server; its author becomes its first administrator. */
export function RegisterGroupForm({
  onDone,
  onCancel,
  header,
  compact = false,
  title = "Создать новую группу",
  submitLabel = "Создать группу",
  busyLabel = "Создаём…",
  cancelLabel = "Отмена",
}: Props) {
  // The keys double as the payload of `registerGroup`, so renaming one changes the request as well
  // as the input bound to it.
  const { values, field } = useFields({
    shortName: "",
    displayName: "",
    baseUrl: SITE_ADDRESS,
    userName: "",
    email: "",
    password: "",
  });
  const { isBusy, error, submit } = useSubmit(async () => {
    // The values go out as typed, an empty `userName` included. A rejection skips `onDone`, so the
    // parent never moves on without a group.
    await callDomain("registerGroup", values);
    // Awaited, so the submission lasts until the parent has finished its own work, and a failure
    // there rejects the submission too.
    await onDone();
  });

  const card = (
    <FormCard
      title={title}
      isPageTitle={!compact}
      busy={isBusy}
      error={error}
      onSubmit={submit}
      fields={
        <>
          <Field
            label="Короткое имя группы"
            hint={`Латиницей, без пробелов и знаков (только буквы и цифры), 3-50 символов. Используется в ссылке: ${new URL(SITE_ADDRESS).host}/g/имя`}
          >
            <TextInput {...field("shortName")} autoFocus spellCheck={false} placeholder="dunmara" />
          </Field>
          <Field label="Отображаемое имя">
            <TextInput {...field("displayName")} placeholder="Тестовая группа" />
          </Field>
          <Field label="Сервер">
            <TextInput {...field("baseUrl")} spellCheck={false} placeholder={SITE_ADDRESS} />
          </Field>
          <Field label="Ваше имя (необязательно)">
            <TextInput {...field("userName")} placeholder="Анна Иванова" />
          </Field>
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
        <Button type="submit" tone="accent" busy={isBusy} busyLabel={busyLabel}>
          {submitLabel}
        </Button>
        {onCancel && (
          <Button disabled={isBusy} onClick={onCancel}>
            {cancelLabel}
          </Button>
        )}
      </div>
      <p className="note">
        Будет создана новая группа на сервере. Вы станете её первым пользователем (admin).
      </p>
    </FormCard>
  );

  // The embedded card comes without `SignInPage` and `header`; its title isn't marked as the page
  // title either, since the surrounding screen has its own.
  if (compact) return card;
  return (
    <SignInPage>
      {header}
      {card}
    </SignInPage>
  );
}
