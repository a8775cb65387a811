/*
 * Keeps the row in question as state, which opens the dialog, and runs `remove` through
 * `useSubmit` once the user confirms.
 */
import { useState } from "react";
import { ConfirmDialog } from "../ConfirmDialog.tsx";
import { useSubmit } from "./useSubmit.ts";

/** Deletes a row after a question. `question` stands somewhere in the screen. */
export function useDeletion<Row extends object>(
  ask: (row: Row) => { title: string; text: string },
  remove: (row: Row) => Promise<void>,
) {
  // Needs no box around it: a row is an object and so never falsy.
  const [row, setRow] = useState<Row | null>(null);
  const { error, submit } = useSubmit(async () => {
    if (row) await remove(row);
  });
  const question = row && (
    <ConfirmDialog
      {...ask(row)}
      onConfirm={() => {
        setRow(null);
        submit();
      }}
      onCancel={() => setRow(null)}
    />
  );
  return { error, question, askFor: (row: Row) => setRow(row) };
}
