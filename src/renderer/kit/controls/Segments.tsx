import { useOneStop } from "../hooks/useOneStop.ts";
import { Icon, type IconName } from "../Icon.tsx";
import { useFieldGroup } from "./Field.tsx";
import "./Segments.css";

type Option<Value> = {
  value: Value;
  label: string;
  icon?: IconName;
  count?: number;
  title?: string;
  /** What the choice means; shown on hover where there is no `title`. */
  hint?: string;
  disabled?: boolean;
};

type Props<Value> = {
  options: readonly Option<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** The accessible name outside a `Field`. */
  label?: string;
  /** Each choice shows another part of the same list. */
  tabs?: boolean;
  /** Two under two. */
  square?: boolean;
};

/** A few choices side by side, one of them in force. */
export function Segments<Value extends string | number>({
  options,
  value,
  onChange,
  label,
  tabs = false,
  square = false,
}: Props<Value>) {
  const group = useFieldGroup(label);
  const stop = useOneStop<HTMLDivElement>({ choosesByArrow: tabs });
  return (
    <div
      {...group}
      {...stop}
      className={square ? "segments square" : "segments"}
      role={tabs ? "tablist" : "group"}
    >
      {options.map(({ value: choice, label, icon, count, title, hint, disabled }) => {
        const isChosen = choice === value;
        const state = tabs ? { role: "tab", "aria-selected": isChosen } : { "aria-pressed": isChosen };
        return (
          <button
            key={choice}
            type="button"
            {...state}
            title={title ?? hint}
            disabled={disabled}
            onClick={() => onChange(choice)}
          >
            {icon && <Icon name={icon} size={13} />}
            <span className="ellipsis">{label}</span>
            {count !== undefined && <span className="segments-count">{count}</span>}
          </button>
        );
      })}
    </div>
  );
}
