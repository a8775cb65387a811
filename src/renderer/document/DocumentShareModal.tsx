/*
 * Renders a dialog with two independent ways to pass a document on: a button that leaves the file
 * work to the parent through `onShareFile`, and a read-only field with a web address asked from
 * the domain layer. The address travels from `callDomain` through `useLiveData` into both the
 * field and the copy button.
 */
import { useCallback } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { useCopied } from "../kit/hooks/useCopied.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import "./DocumentShareModal.css";

type Props = {
  serverId: number | null;
  actionBusy: boolean;
  onShareFile: () => void;
  onClose: () => void;
};

/** The two ways to give a document to somebody: its file, and the address of its page. */
export function DocumentShareModal({ serverId, actionBusy, onShareFile, onClose }: Props) {
  // The reader stays the same function until `serverId` changes, so a re-render for `isCopied` or
  // `actionBusy` does not hand `useLiveData` a new one.
  const readUrl = useCallback(() => callDomain("docs.buildWebUrl", { serverId }), [serverId]);
  // As long as there is no data the address is an empty string, which shows the placeholder and
  // disables the copy button.
  const shareUrl = useLiveData(readUrl).data ?? "";
  const { isCopied, copy } = useCopied();
  return (
    <ModalFrame
      title="Поделиться документом"
      width={520}
      closeOnEscape={false}
      closeOnBackdrop={false}
      onClose={onClose}
    >
      <div className="share-way">
        <h3>Файл</h3>
        <Button icon="download" busy={actionBusy} busyLabel="Скачиваем файл…" onClick={onShareFile}>
          Сохранить в «Загрузки» и показать в папке
        </Button>
      </div>
      <div className="share-link">
        <Field label="Ссылка на страницу документа (Korvan)">
          <TextInput
            readOnly
            value={shareUrl}
            placeholder="Ссылка недоступна"
            onFocus={(event) => event.target.select()}
          />
        </Field>
        <Button longestLabel="Скопировано" tone="accent" disabled={!shareUrl} onClick={() => copy(shareUrl)}>
          {isCopied ? "Скопировано" : "Копировать"}
        </Button>
      </div>
    </ModalFrame>
  );
}
