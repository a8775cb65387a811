import { avatarColor } from "../../lib/avatar.ts";
import "./Avatar.css";

type Props = {
  name?: string | null;
  email?: string | null;
  /** Stand in place of the first letter. */
  initials?: string;
  /** Stands in place of the colour that follows from the name. */
  color?: string;
  title?: string;
  size?: number;
};

/** The first letter of a person's name, else of the e-mail, on the person's colour. */
export function Avatar({ name, email, initials, color, title, size = 32 }: Props) {
  const person = name || email;
  const [letter = "?"] = person || "?";
  const fontSize = size * (initials ? 0.39 : 0.42);
  return (
    <span
      className="avatar"
      style={{ width: size, height: size, fontSize, background: color ?? avatarColor(person) }}
      title={title}
      aria-hidden="true"
    >
      {initials ?? letter.toUpperCase()}
    </span>
  );
}
