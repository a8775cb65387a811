import { Button } from "../kit/controls/Button.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";

type Props = { onAccept: () => void; onClose: () => void };

/** The last question was answered in short, and can be answered at more length. */
export function LongerAnswerOffer({ onAccept, onClose }: Props) {
  return (
    <span className="answer-offer">
      <Button small onClick={onAccept}>
        Кликните для развернутого ответа
      </Button>
      <IconButton icon="x" size={13} label="Закрыть" onClick={onClose} />
    </span>
  );
}
