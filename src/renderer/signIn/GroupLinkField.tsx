import type { ComponentProps } from "react";
import { SITE_ADDRESS } from "../../domain/utils/settings.ts";
import { Field, TextInput } from "../kit/controls/Field.tsx";

/** Administrators send one to whoever has no password. */
const LOGIN_LINK = /\/g\/[^/\s]+\/login\//i;

/** Where the forms ask which group to connect; their first field. */
export function GroupLinkField(input: ComponentProps<typeof TextInput>) {
  const isLoginLink = LOGIN_LINK.test(String(input.value ?? ""));
  return (
    <Field
      label="Ссылка группы или имя"
      hint={
        isLoginLink &&
        "Это ссылка для входа, она открывается в браузере. Чтобы войти в приложении, нужен пароль — его может задать администратор группы."
      }
    >
      <TextInput {...input} autoFocus spellCheck={false} placeholder={`${SITE_ADDRESS}/g/dunmara`} />
    </Field>
  );
}
