/*
 * Offers two ways on when the chosen files include a scan without a text layer: send at once, or
 * recognise the first pages and go through the titles. It keeps no state and decides nothing; each
 * choice is a callback, and closing counts as cancelling.
 */
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { useModalDrag } from "../kit/useModalDrag.ts";
import "./UploadMethodModal.css";

type Props = {
  /** Of the chosen files. */
  count: number;
  /**
   * Skips the screen of titles, so nobody can correct a name before the files are sent.
   */
  onFast: () => void;
  onTitled: () => void;
  onCancel: () => void;
};

/** Asks whether the titles of scans are worth the time that recognising them takes. */
export function UploadMethodModal({ count, onFast, onTitled, onCancel }: Props) {
  // No button closes the modal itself: it disappears when the caller stops rendering it, so each
  // callback has to lead to another step.
  return (
    <ModalFrame
      title="Загрузка документов"
      width={480}
      drag={useModalDrag()}
      closeLabel="Закрыть, ничего не загружая"
      closeOnBackdrop={false}
      onClose={onCancel}
    >
      <p>
        Среди выбранных файлов ({count}) есть скан без текстового слоя — его название по содержимому узнает
        только распознавание.
      </p>
      <div className="upload-ways">
        <button
          type="button"
          title="Сразу, без экрана названий: у сканов название — имя файла"
          onClick={onFast}
        >
          <b>Загрузить быстро</b>
          <span className="note">Минуя экран названий: у сканов название — имя файла</span>
        </button>
        <button
          type="button"
          title="Распознаю первые страницы сканов и подставлю названия — можно поправить"
          onClick={onTitled}
        >
          <b>Распознать и озаглавить</b>
          <span className="note">Названия по содержимому (распознаю первые страницы), можно поправить</span>
        </button>
      </div>
    </ModalFrame>
  );
}
