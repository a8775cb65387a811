/*
 * Turns a list of people into buttons, each of which hands its person to `onAdd`, or into a note
 * when the list is empty. It keeps no state: who counts as added is asked of `isAdded` on each
 * render, so a press changes nothing here until the caller renders anew.
 */
import { avatarInitials } from "../../lib/avatar.ts";
import { Icon } from "../Icon.tsx";
import { Said } from "../Said.tsx";
import { Avatar } from "./Avatar.tsx";
import { Badge } from "./Badge.tsx";
import "./Candidates.css";

/**
 * `id` becomes the React key of the row, so it has to be unique within `people`.
 */
type Person = { id: string | number; name?: string | null; email?: string | null };

type Props<Found> = {
  people: readonly Found[];
  /**
   * Gets the very object from `people`, with whatever fields `Found` has beyond `Person`.
   */
  onAdd: (person: Found) => void;
  /** With faces, where there is room for a list. */
  tall?: boolean;
  /** Who is in already keeps the place in the list, but can't be pressed. */
  isAdded?: (person: Found) => boolean;
  disabled?: boolean;
};

/** People who were found; a press adds one. */
export function Candidates<Found extends Person>({
  people,
  onAdd,
  tall = false,
  isAdded = () => false,
  disabled = false,
}: Props<Found>) {
  if (people.length === 0) {
    return (
      <p className="note">
        <Said>Никого не нашлось.</Said>
      </p>
    );
  }
  return (
    <ul className="candidates">
      {people.map((person) => {
        // `||` rather than `??`, so that an empty name also gives way to the e-mail.
        const name = person.name || person.email || "пользователь";
        // Falsy without a name: the e-mail already stands as `name` then, and would appear twice.
        const email = person.name && person.email;
        const isIn = isAdded(person);
        return (
          <li key={person.id}>
            <button
              type="button"
              className={tall ? "candidate tall" : "candidate"}
              title={isIn ? "Уже в списке" : `Нажмите, чтобы добавить: ${name}`}
              disabled={disabled || isIn}
              onClick={() => onAdd(person)}
            >
              {tall ? (
                <>
                  <Avatar name={person.name} email={email} initials={avatarInitials(person)} size={28} />
                  <span className="two-lines">
                    <span className="ellipsis">{name}</span>
                    {email && <span className="note ellipsis">{email}</span>}
                  </span>
                  {isIn ? <Badge>Добавлен</Badge> : <Icon name="plus" size={13} />}
                </>
              ) : (
                <>
                  <Icon name="plus" size={13} />
                  <span className="ellipsis">{name}</span>
                  {email && <span className="note ellipsis">{email}</span>}
                </>
              )}
            </button>
          </li>
        );
      })}
    </ul>
  );
}
