import { Button } from "./controls/Button.tsx";
import { ModalFrame } from "./ModalFrame.tsx";

type Props = {
  open?: boolean;
  title: string;
  text: string;
  confirmLabel?: string;
  busyLabel?: string | null;
  busy?: boolean;
  tone?: "danger" | "accent";
  /** Nobody can take the answer back, also where it isn't about deleting. */
  isFinal?: boolean;
  onConfirm: () => void;
  onCancel?: () => void;
};

/** Asks before something that cannot be undone. */
export function ConfirmDialog({
  open = true,
  title,
  text,
  confirmLabel = "Удалить",
  busyLabel = null,
  busy = false,
  tone = "danger",
  isFinal = tone === "danger",
  onConfirm,
  onCancel,
}: Props) {
  if (open === false) return null;
  const cancel = () => onCancel?.();
  return (
    <ModalFrame
      title={title}
      // The cross works even while the action runs: it hides the question, not the work.
      onClose={cancel}
      closeOnEscape={!busy}
      closeOnBackdrop={!busy}
      layer="upper"
      width={420}
      actions={
        <>
          {/* Enter must not be enough to destroy something: a second press would answer the question that the first opens. */}
          <Button disabled={busy} autoFocus={isFinal} onClick={cancel}>
            Отмена
          </Button>
          <Button tone={tone} busy={busy} busyLabel={busyLabel} autoFocus={!isFinal} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      <p>{text}</p>
    </ModalFrame>
  );
}
