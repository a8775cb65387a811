/*
 * Draws a text input with a button beside it that switches between hidden and readable characters.
 */
import { type ComponentProps, useState } from "react";
import { TextInput } from "./controls/Field.tsx";
import { Icon } from "./Icon.tsx";

/**
 * The caller can't pass a type, since the state here decides it; all other props go on to the
 * input.
 */
export function PasswordField(props: Omit<ComponentProps<"input">, "type">) {
  const [isShown, setIsShown] = useState(false);
  return (
    <span className="input-with-button">
      <TextInput {...props} type={isShown ? "text" : "password"} />
      {/* Tab leads from the password straight on to the next field. */}
      <button
        type="button"
        tabIndex={-1}
        aria-label={isShown ? "Скрыть пароль" : "Показать пароль"}
        onClick={() => setIsShown(!isShown)}
      >
        <Icon name={isShown ? "eyeOff" : "eye"} size={16} />
      </button>
    </span>
  );
}
