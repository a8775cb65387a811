import { type ComponentProps, createContext, type ReactNode, useContext, useId } from "react";
import "./Field.css";

type ControlProps = { id?: string; "aria-describedby"?: string; "aria-invalid"?: boolean };

const FieldContext = createContext<ControlProps>({});

type FieldProps = { label: ReactNode; hint?: ReactNode; error?: string | null; children: ReactNode };

/** A label above one control (`TextInput`, `TextArea`, `Select`, `PasswordField`), with a hint or an error below it. */
export function Field({ label, hint, error, children }: FieldProps) {
  const id = useId();
  const noteId = `${id}-note`;
  const note = error || hint;
  return (
    <div className="field">
      <label htmlFor={id}>{label}</label>
      <FieldContext
        value={{
          id,
          "aria-describedby": note ? noteId : undefined,
          "aria-invalid": error ? true : undefined,
        }}
      >
        {children}
      </FieldContext>
      {note && (
        <span id={noteId} className={error ? "field-error" : "note"}>
          {note}
        </span>
      )}
    </div>
  );
}

/** Ties a control to the `Field` around it. */
export const useFieldControl = () => useContext(FieldContext);

export function TextInput(props: ComponentProps<"input">) {
  return <input className="input" {...useFieldControl()} {...props} />;
}

export function TextArea(props: ComponentProps<"textarea">) {
  return <textarea className="input" {...useFieldControl()} {...props} />;
}

export function Select(props: ComponentProps<"select">) {
  return <select className="input" {...useFieldControl()} {...props} />;
}
