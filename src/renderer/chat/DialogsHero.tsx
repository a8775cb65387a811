import { useState } from "react";
import { Composer } from "../kit/Composer.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { readDraft, writeDraft } from "./chatDraft.ts";

type Props = {
  groupKey: string;
  onOpen: (dialog: { id: number; prefillQuery: string }) => void;
  onPin: (dialogId: number) => void;
};

/** The first question of a dialog, which creates it. */
export function DialogsHero({ groupKey, onOpen, onPin }: Props) {
  const draftKey = `chat-draft:${groupKey}:hero`;
  const [text, setText] = useState(() => readDraft(draftKey));
  const write = (next: string) => {
    setText(next);
    writeDraft(draftKey, next);
  };
  const { isBusy, error, submit } = useSubmit(async () => {
    const id = await callDomain("chat.createDialog");
    write("");
    onPin(id);
    onOpen({ id, prefillQuery: text.trim() });
  });

  return (
    <div className="dialogs-hero">
      <h1>Задайте вопрос</h1>
      <p className="note">Диалог создастся сам и появится в списке слева — самые свежие всегда сверху.</p>
      <Composer
        text={text}
        onText={write}
        placeholder="Спросите о документах, договорах, отчетах (после их загрузки в группу)"
        rows={1}
        autoFocus
        disabled={isBusy}
        onSend={() => text.trim() && submit()}
      />
      {error && <ErrorLine>{error}</ErrorLine>}
    </div>
  );
}
