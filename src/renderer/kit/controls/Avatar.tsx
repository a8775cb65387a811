import "./Avatar.css";

type Props = {
  name?: string | null;
  email?: string | null;
  /** Stand in place of the first letter. */
  initials?: string;
  size?: number;
};

/** The first letter of a person's name, else of the e-mail. */
export function Avatar({ name, email, initials, size = 32 }: Props) {
  const [letter = "?"] = name || email || "?";
  return (
    <span className="avatar" style={{ width: size, height: size, fontSize: size * 0.42 }} aria-hidden="true">
      {initials ?? letter.toUpperCase()}
    </span>
  );
}
