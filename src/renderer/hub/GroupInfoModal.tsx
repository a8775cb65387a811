/*
 * Shows a fixed explanation of what a group is; it keeps no state, and both the button and the
 * frame's own closing call onClose, so the parent has to take it away.
 */
import { Button } from "../kit/controls/Button.tsx";
import { GroupExplainer } from "../kit/GroupExplainer.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";

export function GroupInfoModal({ onClose }: { onClose: () => void }) {
  return (
    <ModalFrame
      title="Что такое группа?"
      onClose={onClose}
      closeOnEscape={false}
      width={480}
      actions={
        <Button tone="accent" autoFocus onClick={onClose}>
          Понятно
        </Button>
      }
    >
      <GroupExplainer
        productName={<span className="lockup">Korvan</span>}
        help="Нет логина? Попросите у того, кто создал вашу группу."
      />
    </ModalFrame>
  );
}
