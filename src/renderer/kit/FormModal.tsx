import type { ReactNode } from "react";
import { Button } from "./controls/Button.tsx";
import { ErrorLine } from "./controls/ErrorLine.tsx";
import { ModalFrame } from "./ModalFrame.tsx";

type Props = {
  title: string;
  submitLabel: string;
  /** From `useSubmit`. */
  isBusy: boolean;
  error: string | null;
  submit: () => void;
  width: number;
  onClose: () => void;
  children: ReactNode;
};

/** Creates or changes a thing. What was typed is given up for nothing but the cross and "Отмена". */
export function FormModal({ title, submitLabel, isBusy, error, submit, width, onClose, children }: Props) {
  return (
    <ModalFrame
      title={title}
      width={width}
      grows
      closeOnEscape={false}
      closeOnBackdrop={false}
      busy={isBusy}
      onClose={onClose}
      onSubmit={submit}
      aside={error && <ErrorLine>{error}</ErrorLine>}
      actions={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            Отмена
          </Button>
          <Button type="submit" tone="accent" busy={isBusy} busyLabel="Сохраняем…">
            {submitLabel}
          </Button>
        </>
      }
    >
      {children}
    </ModalFrame>
  );
}
