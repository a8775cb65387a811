import { useState } from "react";
import type { DialogAccess } from "../../domain/utils/chat.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { RadioCards } from "../kit/controls/RadioCards.tsx";
import { useCopied } from "../kit/hooks/useCopied.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { DialogViewers } from "./DialogViewers.tsx";
import { ACCESS_WORDS } from "./dialogAccess.ts";
import "./DialogShareModal.css";

type Access = { accessLevel: DialogAccess; shareHash: string | null };

type Props = Access & {
  dialogId: number;
  onClose: () => void;
  /** The server has accepted a change. */
  onUpdated: (access: Access) => void;
};

const AccessLevelOptions = (["link", "public", "group_members", "invitation_only"] as const).map((value) => ({
  value,
  label: ACCESS_WORDS[value].choice,
  hint: ACCESS_WORDS[value].hint,
}));

/** Who may read a dialog. Each choice takes effect at once. */
export function DialogShareModal({ dialogId, onClose, onUpdated, ...initial }: Props) {
  const [accessLevel, setAccessLevel] = useState(initial.accessLevel);
  const [shareHash, setShareHash] = useState(initial.shareHash);
  const { isCopied, copy } = useCopied();

  const change = useSubmit(async (next: DialogAccess) => {
    setAccessLevel(next);
    try {
      await callDomain("chat.updateAccessLevel", { dialogId, accessLevel: next });
    } catch (error) {
      setAccessLevel(accessLevel);
      throw error;
    }
    onUpdated({ accessLevel: next, shareHash });
  });

  const linking = useSubmit(async () => {
    const answer = await callDomain("chat.generateShareLink", { dialogId });
    setShareHash(answer.shareHash);
    onUpdated({ accessLevel, shareHash: answer.shareHash });
  });

  const copying = useSubmit(async () => {
    const url = await callDomain("chat.buildShareUrl", { hash: shareHash });
    if (!url) throw new Error("Не удалось собрать ссылку");
    await copy(url);
  });

  const isBusy = change.isBusy || linking.isBusy;
  const error = change.error ?? linking.error ?? copying.error;

  return (
    <ModalFrame
      title="Поделиться диалогом"
      width={560}
      grows
      closeOnEscape={false}
      closeOnBackdrop={false}
      onClose={onClose}
    >
      <Field label="Кто имеет доступ">
        <RadioCards
          stacked
          options={AccessLevelOptions}
          value={accessLevel}
          onChange={(next) => {
            if (!isBusy) change.submit(next);
          }}
        />
      </Field>
      {accessLevel === "link" && (
        <div className="dialog-link">
          <TextInput
            readOnly
            aria-label="Ссылка на диалог"
            placeholder="Ссылка для совместного доступа еще не создана"
            value={shareHash ?? ""}
            onFocus={(event) => event.target.select()}
          />
          <Button
            tone={shareHash ? "accent" : "normal"}
            icon={isCopied ? "check" : "copy"}
            disabled={!shareHash || isBusy}
            onClick={copying.submit}
          >
            {isCopied ? "Скопировано" : "Копировать"}
          </Button>
          <Button
            tone={shareHash ? "ghost" : "accent"}
            icon={shareHash ? "refreshCw" : "link"}
            disabled={isBusy}
            onClick={linking.submit}
          >
            {shareHash ? "Пересоздать ссылку" : "Создать ссылку"}
          </Button>
        </div>
      )}
      {accessLevel === "invitation_only" && <DialogViewers dialogId={dialogId} />}
      <div className="dialog-share-state">
        {isBusy ? <p role="status">Сохраняем…</p> : error && <ErrorLine>{error}</ErrorLine>}
      </div>
    </ModalFrame>
  );
}
