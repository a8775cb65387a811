import type { ComponentProps } from "react";
import { SITE_ADDRESS } from "../../domain/utils/settings.ts";
import { Field, TextInput } from "../kit/controls/Field.tsx";

/** Where the forms ask which group to connect; their first field. */
export function GroupLinkField(input: ComponentProps<typeof TextInput>) {
  return (
    <Field label="Ссылка группы или имя">
      <TextInput {...input} autoFocus spellCheck={false} placeholder={`${SITE_ADDRESS}/g/dunmara`} />
    </Field>
  );
}
