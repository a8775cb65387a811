import type { ReactNode } from "react";
import { useFieldGroup } from "./Field.tsx";
import "./Checklist.css";

type Props = {
  /** The accessible name outside a `Field`. */
  label?: string;
  children: ReactNode;
};

/** Boxes that belong together: side by side, or one under the other when they have hints. */
export function Checklist({ label, children }: Props) {
  return (
    <fieldset className="checklist" {...useFieldGroup(label)}>
      {children}
    </fieldset>
  );
}
