import {
  type ComponentProps,
  createContext,
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  useContext,
  useId,
  type WheelEvent,
} from "react";
import "./Field.css";

type ControlProps = { id?: string; "aria-describedby"?: string; "aria-invalid"?: boolean };

const FieldContext = createContext<ControlProps>({});

type FieldProps = { label: ReactNode; hint?: ReactNode; error?: string | null; children: ReactNode };

/**
 * A label above one control (`TextInput`, `TextArea`, `Select`, `PasswordField`, `SearchField`, `Segments`, `RadioCards`,
 * `Checklist`), with a hint or an error below it.
 */
export function Field(props: FieldProps) {
  return <Labelled className="field" {...props} />;
}

/** The same on one line, the control at its end: choices below each other end in line. */
export function Setting(props: FieldProps) {
  return <Labelled className="setting" {...props} />;
}

function Labelled({ className, label, hint, error, children }: FieldProps & { className: string }) {
  const id = useId();
  const noteId = `${id}-note`;
  const note = error || hint;
  return (
    <div className={className}>
      <label id={labelId(id)} htmlFor={id}>
        {label}
      </label>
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

const labelId = (id: string) => `${id}-label`;

/** Ties a control to the `Field` around it. */
export const useFieldControl = () => useContext(FieldContext);

/** Ties a group of controls to the `Field` around it; outside one it takes its name from `label`. */
export function useFieldGroup(label?: string) {
  const { id, "aria-describedby": note } = useFieldControl();
  return {
    "aria-label": label,
    "aria-labelledby": label || !id ? undefined : labelId(id),
    "aria-describedby": note,
  };
}

export function TextInput(props: ComponentProps<"input">) {
  return <input className="input" onWheel={keepNumber} {...useFieldControl()} {...props} />;
}

/** With the focus the wheel would change it, and the form around it would stand still. */
function keepNumber({ currentTarget }: WheelEvent<HTMLInputElement>) {
  if (currentTarget.type === "number") currentTarget.blur();
}

export function TextArea(props: ComponentProps<"textarea">) {
  return <textarea className="input" {...useFieldControl()} {...props} />;
}

export function Select(props: ComponentProps<"select">) {
  return (
    <select className="input" onKeyDown={keepChoice} onBlur={closeList} {...useFieldControl()} {...props} />
  );
}

/** The browser leaves the list open when something else takes the focus, as the search does, and closes it with its style. */
function closeList({ currentTarget: select, relatedTarget }: FocusEvent<HTMLSelectElement>) {
  if (select.contains(relatedTarget)) return;
  select.style.appearance = "none";
  select.getBoundingClientRect();
  select.style.appearance = "";
}

function keepChoice(event: KeyboardEvent<HTMLSelectElement>) {
  const { key, currentTarget: select } = event;
  const isOpen = event.target !== select;
  // It closes the list, and not what lies around it.
  if (isOpen && key === "Escape") event.stopPropagation();
  // A letter would choose at once. In the open list it leads to a choice.
  const isLetter = /^[^ ]$/.test(key) && !event.ctrlKey && !event.altKey && !event.metaKey;
  if (isLetter && !isOpen) select.showPicker();
}
