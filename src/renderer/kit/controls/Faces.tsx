import type { ReactNode } from "react";
import { Avatar } from "./Avatar.tsx";
import "./Faces.css";

type Props = {
  people: readonly { key: string | number; title: string; initials: string; color?: string }[];
  /** How many there are besides. */
  more: number;
  /** Says in words how many there are. */
  children: ReactNode;
};

/** The first few of several people. */
export function Faces({ people, more, children }: Props) {
  return (
    <span className="faces">
      <span aria-hidden="true">
        {people.map(({ key, ...face }) => (
          <Avatar key={key} size={24} {...face} />
        ))}
        {more > 0 && <span className="avatar more">+{more}</span>}
      </span>
      <span className="note">{children}</span>
    </span>
  );
}
