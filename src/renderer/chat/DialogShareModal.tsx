/*
 * Lets the user set who may read a dialog, create and copy its link, and manage its viewers. The
 * chosen card changes at once and the server is told behind it, one request at a time: access
 * changes and link creation share a busy state, and a choice made during either waits in a ref
 * until it ends. After an accepted change the parent gets level and hash together. useCommands
 * tracks what runs and holds the error shown at the bottom.
 */
import { useRef, useState } from "react";
import type { DialogAccess } from "../../domain/utils/chat.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { RadioCards } from "../kit/controls/RadioCards.tsx";
import { useCommands } from "../kit/hooks/useCommands.ts";
import { useCopied } from "../kit/hooks/useCopied.ts";
import { useLatest } from "../kit/hooks/useLatest.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { DialogViewers } from "./DialogViewers.tsx";
import { ACCESS_WORDS } from "./dialogAccess.ts";
import "./DialogShareModal.css";

type Access = { accessLevel: DialogAccess; shareHash: string | null };

/**
 * Names under which useCommands tracks what runs. Only access and link make the window busy;
 * copying and changing viewers don't hold up a choice.
 */
type ShareCommand = "access" | "link" | "copy" | "viewers";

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
  // The props only start the state; later changes of them don't reach it while the window is open.
  const [accessLevel, setAccessLevel] = useState(initial.accessLevel);
  const [shareHash, setShareHash] = useState(initial.shareHash);
  const { isCopied, copy } = useCopied();

  const { running, error, run } = useCommands<ShareCommand>();
  const isBusy = running.has("access") || running.has("link");

  // The last level the server accepted, to return to when a change fails.
  const saved = useRef(accessLevel);
  /** Waits to be sent. */
  const chosen = useRef<DialogAccess>(null);
  // sendChosen may outlive the render it was made in, so it can't rely on that render's shareHash.
  const newestHash = useLatest(shareHash);

  // While busy it only leaves the choice in the ref: sendChosen looks there again after a request,
  // and makeLink when it ends.
  function choose(next: DialogAccess) {
    setAccessLevel(next);
    chosen.current = next;
    if (!isBusy) run("access", sendChosen);
  }

  /** Of the choices made meanwhile, the newest follows. */
  async function sendChosen(): Promise<void> {
    // Say public is being sent when group_members and then link are picked. The ref holds only
    // link, so that goes next and group_members is never sent. An empty ref ends the recursion.
    const next = chosen.current;
    if (!next) return;
    // Emptied before the request, so that anything found here afterwards is a newer choice.
    chosen.current = null;
    try {
      await callDomain("chat.updateAccessLevel", { dialogId, accessLevel: next });
      saved.current = next;
      onUpdated({ accessLevel: next, shareHash: newestHash.current });
    } catch (error) {
      // With a newer choice waiting, this failure is passed over and the newer one is sent.
      // Otherwise the card goes back to the accepted level and the error goes on to run.
      if (!chosen.current) {
        setAccessLevel(saved.current);
        throw error;
      }
    }
    await sendChosen();
  }

  async function makeLink() {
    try {
      const answer = await callDomain("chat.generateShareLink", { dialogId });
      setShareHash(answer.shareHash);
      onUpdated({ accessLevel, shareHash: answer.shareHash });
    } finally {
      // Runs even after a failure: choose didn't send what was picked meanwhile, and it would stay
      // unsent.
      await sendChosen();
    }
  }

  async function copyLink() {
    const url = await callDomain("chat.buildShareUrl", { hash: shareHash });
    if (!url) throw new Error("Не удалось собрать ссылку");
    await copy(url);
  }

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
          chosenBySpace
          options={AccessLevelOptions}
          value={accessLevel}
          onChange={choose}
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
            longestLabel="Скопировано"
            tone={shareHash ? "accent" : "normal"}
            icon={isCopied ? "check" : "copy"}
            disabled={!shareHash || isBusy}
            onClick={() => run("copy", copyLink)}
          >
            {isCopied ? "Скопировано" : "Копировать"}
          </Button>
          <Button
            tone={shareHash ? "ghost" : "accent"}
            icon={shareHash ? "refreshCw" : "link"}
            disabled={isBusy}
            onClick={() => run("link", makeLink)}
          >
            {shareHash ? "Пересоздать ссылку" : "Создать ссылку"}
          </Button>
        </div>
      )}
      {accessLevel === "invitation_only" && (
        <DialogViewers
          dialogId={dialogId}
          isBusy={running.has("viewers")}
          run={(change) => run("viewers", change)}
        />
      )}
      <div className="dialog-share-state">
        {isBusy ? <p role="status">Сохраняем…</p> : error && <ErrorLine>{error}</ErrorLine>}
      </div>
    </ModalFrame>
  );
}
