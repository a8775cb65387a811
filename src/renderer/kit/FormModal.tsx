import type { ReactNode } from "react";
import { Button } from "./controls/Button.tsx";
import { ErrorLine } from "./controls/ErrorLine.tsx";
import { ModalFrame } from "./ModalFrame.tsx";
import type { ModalDrag } from "./useModalDrag.ts";

type Props = {
  title: string;
  submitLabel: string;
  busyLabel?: string;
  /** From `useSubmit`. */
  isBusy: boolean;
  error: string | null;
  submit: () => void;
  width: number;
  /** Unless it is as large as can be from the beginning. */
  grows?: boolean;
  /** From `useModalDrag`. */
  drag?: ModalDrag;
  onClose: () => void;
  children: ReactNode;
};

/** Creates or changes a thing. What was typed is given up for nothing but the cross and "Отмена". */
export function FormModal({
  submitLabel,
  busyLabel = "Сохраняем…",
  isBusy,
  error,
  submit,
  grows = true,
  onClose,
  children,
  ...frame
}: Props) {
  return (
    <ModalFrame
      {...frame}
      grows={grows}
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
          <Button type="submit" tone="accent" busy={isBusy} busyLabel={busyLabel}>
            {submitLabel}
          </Button>
        </>
      }
    >
      {children}
    </ModalFrame>
  );
}
