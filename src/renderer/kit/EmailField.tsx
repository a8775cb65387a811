import { type ComponentProps, useState } from "react";
import { Field, TextInput } from "./controls/Field.tsx";

/** Holds its form back while the address is malformed, and says so. An empty one passes. */
export function EmailField({ onChange, ...rest }: Omit<ComponentProps<"input">, "type">) {
  const [isMalformed, setIsMalformed] = useState(false);
  return (
    <Field label="Email" error={isMalformed ? "Адрес должен выглядеть так: name@example.org" : null}>
      <TextInput
        {...rest}
        type="email"
        onChange={(event) => {
          setIsMalformed(false);
          // Of the blanks around a pasted address the browser leaves out only the plain ones.
          const { value } = event.target;
          if (value !== value.trim()) event.target.value = value.trim();
          onChange?.(event);
        }}
        onInvalid={(event) => {
          // The browser would say it in its own language, in a bubble of its own.
          event.preventDefault();
          event.currentTarget.focus();
          setIsMalformed(true);
        }}
      />
    </Field>
  );
}
