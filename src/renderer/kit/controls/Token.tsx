import { Icon } from "../Icon.tsx";
import "./Token.css";

type Props = {
  name: string;
  onRemove: () => void;
  /** Names the cross. */
  label?: string;
  /** What taking it away means, where the name alone doesn't tell. */
  title?: string;
  disabled?: boolean;
};

/** A filter, a document, a tag or a person that was chosen and can be taken away again. */
export function Token({ name, onRemove, label = `Убрать ${name}`, title, disabled }: Props) {
  return (
    <span className="token">
      <span className="ellipsis">{name}</span>
      <button
        type="button"
        aria-label={label}
        title={title}
        disabled={disabled}
        onClick={({ currentTarget }) => {
          focusNeighbour(currentTarget);
          onRemove();
        }}
      >
        <Icon name="x" size={11} />
      </button>
    </span>
  );
}

/** Several are often taken away one after another, and the focus would go with the first. */
function focusNeighbour(cross: HTMLElement) {
  const { nextElementSibling: next, previousElementSibling: previous } = cross.parentElement ?? {};
  const neighbour = [next, previous].find((element) => element?.matches(".token"));
  neighbour?.querySelector("button")?.focus();
}
