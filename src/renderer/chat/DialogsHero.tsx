/*
 * Takes the first question of a new dialog, with the options for answering it, and creates the
 * dialog on sending. If the hero is still on screen when the dialog exists, the question is handed
 * to the parent through `onOpen`, and the opened dialog sends it. If the user has left by then, it
 * is sent from here in the background. The text is a draft kept by group, and the options are kept
 * in local storage, so both outlive the component.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { BrandEye } from "../kit/BrandEye.tsx";
import { Composer } from "../kit/Composer.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { useLatest } from "../kit/hooks/useLatest.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { callDomain, onChatEvent } from "../lib/desktopBridge.ts";
import { groupKey } from "../lib/groupValues.ts";
import { readLocalValue, writeLocalValue } from "../lib/localStore.ts";
import { Dictation } from "../voice/Dictation.tsx";
import { ChatControlsPanel } from "./ChatControlsPanel.tsx";
import { createDraftPlace } from "./chatDraft.ts";
import { type ChatOptions, readChatOptions } from "./chatOptions.ts";
import { findTagIds, sendQuestion } from "./sendQuestion.ts";
import { keepChatOptions } from "./useChatOptions.ts";
import { useDraft } from "./useDraft.ts";
import "./DialogsHero.css";

type Props = {
  group: string;
  /** The dialog sends the question itself. */
  onOpen: (dialog: { id: number; firstQuestion: string; prefillSettings: ChatOptions }) => void;
  onPin: (dialogId: number) => void;
};

/** The first question of a dialog, which creates it. */
export function DialogsHero({ group, onOpen, onPin }: Props) {
  // The draft belongs to the group and the name "hero", apart from the drafts of dialogs, whose
  // places are named like `d42`.
  const { place, text, write } = useDraft(group, "hero");

  const optionsKey = groupKey("chat-draft", group, "hero-strategy");
  const [options, setOptions] = useState(() => readChatOptions(readLocalValue(optionsKey)));
  // State and storage are written together, so that the next mount starts from the last choice.
  const choose = (next: ChatOptions) => {
    setOptions(next);
    writeLocalValue(optionsKey, JSON.stringify(next));
  };

  const field = useRef<HTMLTextAreaElement>(null);
  // `options` inside the submit stays as it was when sending began; this ref also gives what was
  // chosen while the dialog was being created.
  const latestOptions = useLatest(options);
  const { isBusy, error, submit } = useSubmit(async () => {
    // Taken before the wait, so that typing during it cannot change what is sent.
    const question = text.trim();
    // The window may show another group when the dialog is there.
    const tagIds = findTagIds(options);
    const id = await callDomain("chat.createDialog");
    const prefillSettings = latestOptions.current;
    // How to answer is a habit; what a question is about goes with it.
    choose({ ...prefillSettings, analyzeDocs: [], selectedTags: [] });
    // React sets the ref to null on unmount, so a field still there means that the hero is on
    // view. Only then is the new dialog pinned and opened; otherwise the user would be pulled away
    // from another screen.
    if (field.current) {
      write("");
      onPin(id);
      onOpen({ id, firstQuestion: question, prefillSettings });
    } else {
      // Whoever has gone on to something else is left there, and finds the question in no field any more.
      place.takeLeft("chat-draft", (left) => left === text);
      // The options and tags are those of the moment of sending, and they are kept under the new
      // dialog's own place, say `d42`, before the question goes out.
      const sending = { options, tagIds, place: createDraftPlace(group, `d${id}`) };
      keepChatOptions(sending.place, options);
      await sendQuestion({ dialogId: id, text: question }, sending, { leftGroup: group });
    }
  });

  // Sees the present text although the listener below subscribes only once. Text that differs from
  // the sent question is something new, and stays.
  const forgetSent = useEffectEvent((question: string) => {
    if (question === text.trim()) write("");
  });
  // Whoever comes back before the question is sent finds it here.
  useEffect(
    () =>
      onChatEvent(({ kind, payload }) => {
        if (kind === "user-message") forgetSent(payload.content);
      }),
    [],
  );

  return (
    <div className="dialogs-hero">
      <span className="lockup">
        <BrandEye width={40} />
        Korvan
      </span>
      <h1>Задайте вопрос</h1>
      <p className="note">Диалог создастся сам и появится в списке слева — самые свежие всегда сверху.</p>
      <Composer
        fieldRef={field}
        text={text}
        onText={write}
        placeholder="Спросите о документах, договорах, отчетах (после их загрузки в группу)"
        rows={1}
        maxHeight={162}
        autoFocus
        locked={isBusy}
        onSend={() => {
          // A question of nothing but spaces creates no dialog.
          if (text.trim()) submit();
        }}
        tools={<Dictation field={field} text={text} onText={write} disabled={isBusy} />}
        below={
          <ChatControlsPanel options={options} onChange={choose} field={field} text={text} onText={write} />
        }
      />
      {error && <ErrorLine>{error}</ErrorLine>}
    </div>
  );
}
