/*
 * Shows a message with two buttons, the accented one focused for the main action. It keeps no
 * state and does not close itself after an action, so the callbacks must see to that.
 */
import { Button } from "./controls/Button.tsx";
import { Icon, type IconName } from "./Icon.tsx";
import { ModalFrame } from "./ModalFrame.tsx";
import "./AlreadyOpenModal.css";

type Props = {
  icon?: IconName;
  title: string;
  text: string;
  actionLabel?: string;
  onAction: () => void;
  /**
   * With a label the other button calls onSecondary; without one it reads «Закрыть» and calls
   * onClose, so onSecondary has an effect only together with a label.
   */
  secondaryLabel?: string | null;
  onSecondary?: (() => void) | null;
  onClose: () => void;
};

/** Offers the way to the window that already shows the page. */
export function AlreadyOpenModal({
  icon = "externalLink",
  title,
  text,
  actionLabel = "Перейти к окну",
  onAction,
  secondaryLabel = null,
  onSecondary = null,
  onClose,
}: Props) {
  return (
    <ModalFrame
      title={title}
      onClose={onClose}
      actions={
        <>
          {secondaryLabel ? (
            <Button onClick={() => onSecondary?.()}>{secondaryLabel}</Button>
          ) : (
            <Button onClick={onClose}>Закрыть</Button>
          )}
          <Button tone="accent" icon={icon} autoFocus onClick={onAction}>
            {actionLabel}
          </Button>
        </>
      }
    >
      <div className="already-open">
        <span aria-hidden="true">
          <Icon name={icon} size={22} />
        </span>
        <p>{text}</p>
      </div>
    </ModalFrame>
  );
}
