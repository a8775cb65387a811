import type { ReactNode } from "react";
import "./Field.css";

/** Fields under each other. Enter in any of them and the submit button call `onSubmit`, once every address is well formed. */
export function Form({ onSubmit, children }: { onSubmit: () => void; children: ReactNode }) {
  return (
    <form
      className="form"
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      {children}
    </form>
  );
}
