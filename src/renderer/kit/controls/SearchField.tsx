import { type ComponentProps, type RefObject, useRef } from "react";
import { Icon } from "../Icon.tsx";
import { TextInput } from "./Field.tsx";
import { IconButton } from "./IconButton.tsx";
import "./SearchField.css";

type Props = Omit<ComponentProps<"input">, "ref" | "type" | "value" | "onChange"> & {
  /** Also the accessible name outside a `Field`. */
  placeholder: string;
  value: string;
  onChange: (text: string) => void;
  /** Searches what stands below it: Ctrl+F leads here, since the browser finds only the rows in sight. */
  ofList?: boolean;
  ref?: RefObject<HTMLInputElement | null>;
};

/** What is typed here goes through `useSettled` before a list is searched for it. */
export function SearchField({ value, onChange, onKeyDown, ofList, ref, ...rest }: Props) {
  const ownRef = useRef<HTMLInputElement>(null);
  const field = ref ?? ownRef;
  return (
    <div className="search-field">
      <Icon name="search" size={15} />
      <TextInput
        {...rest}
        ref={field}
        type="search"
        data-of-list={ofList || undefined}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          onKeyDown?.(event);
          // The form around it has another purpose.
          if (event.key === "Enter") event.preventDefault();
        }}
      />
      {value && (
        <IconButton
          icon="x"
          size={13}
          label="Очистить поиск"
          onClick={() => {
            onChange("");
            field.current?.focus();
          }}
        />
      )}
    </div>
  );
}
