import { type ReactNode, useId } from "react";
import "./ProfileSection.css";

/** One subject of the profile: what it is about on the left, what can be seen and done on the right. */
export function ProfileSection({
  title,
  subtitle,
  children,
}: {
  title: string;
  subtitle: string;
  children: ReactNode;
}) {
  const titleId = useId();
  return (
    <section className="profile-section" aria-labelledby={titleId}>
      <header>
        <h2 id={titleId}>{title}</h2>
        <p className="note">{subtitle}</p>
      </header>
      <div className="profile-content">{children}</div>
    </section>
  );
}
