import type { ReactNode } from "react";
import { bringIntoSight } from "../kit/bringIntoSight.ts";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { SentFields } from "../kit/controls/SentFields.tsx";
import "./FormCard.css";

type Props = {
  title: string;
  /** The title of the whole screen, not of a part of it. */
  isPageTitle?: boolean;
  fields: ReactNode;
  busy: boolean;
  error: string | null;
  onSubmit: () => void;
  /** The submit button and whatever follows it. */
  children: ReactNode;
};

export function FormCard({ title, isPageTitle = false, fields, busy, error, onSubmit, children }: Props) {
  return (
    // The commands check what was typed: one place, and one language for every refusal.
    <form
      className="form-card"
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      {isPageTitle ? <h1>{title}</h1> : <h2>{title}</h2>}
      <SentFields busy={busy}>{fields}</SentFields>
      {error && (
        // The form may have been sent from a field high above.
        <div className="form-card-error" ref={bringIntoSight}>
          <ErrorLine>{error}</ErrorLine>
        </div>
      )}
      {children}
    </form>
  );
}
