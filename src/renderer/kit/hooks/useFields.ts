import { type ChangeEvent, useState } from "react";

/** The texts of a form, exactly as typed. `<TextInput {...field("email")} />` ties an input to one of them. */
export function useFields<Name extends string>(initial: Record<Name, string>) {
  const [values, setValues] = useState(initial);
  const setValue = (name: Name, value: string) => setValues((old) => ({ ...old, [name]: value }));
  const field = (name: Name) => ({
    value: values[name],
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      setValue(name, event.target.value),
  });
  return { values, setValues, setValue, field };
}
