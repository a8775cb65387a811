/*
 * Shows the text of one version in a window, with a button that copies it. The caller does the
 * reading and passes in text and error; nothing is kept here.
 */
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { CopyButton } from "./CopyButton.tsx";
import { TextBox } from "./TextBox.tsx";

type Props = {
  version: number;
  /** Null while it is being read. */
  text: string | null;
  error: string | null;
  onClose: () => void;
};

export function VersionTextModal({ version, text, error, onClose }: Props) {
  return (
    <ModalFrame
      title={`Текст версии v${version}`}
      label="Текст версии"
      tools={
        <CopyButton
          text={text ?? ""}
          title="Скопировать текст версии в буфер обмена"
          disabled={!text || error !== null}
        />
      }
      width={720}
      grows
      closeOnEscape={false}
      closeOnBackdrop={false}
      onClose={onClose}
    >
      <Content text={text} error={error} />
    </ModalFrame>
  );
}

/**
 * The order of the checks matters: after a failed read text may still be null, and testing that
 * first would show the loading line for good.
 */
function Content({ text, error }: Pick<Props, "text" | "error">) {
  if (error !== null) return <ErrorLine>Не удалось загрузить текст версии: {error}</ErrorLine>;
  if (text === null) return <p role="status">Загружаем текст версии…</p>;
  // Trimming serves the test alone; the box gets the text with its outer spaces and line breaks.
  return text.trim() ? <TextBox text={text} /> : <p>В этой версии нет текста</p>;
}
