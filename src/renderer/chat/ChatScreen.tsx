/*
 * Runs one dialog with the assistant and ties its parts together. useDialog holds the dialog's
 * state, useQuestionText the field, and useAsking sends; the screen passes changes between them. A
 * question goes from the field through send to asking.ask, and what comes back arrives in follow,
 * which restores a failed question, ends a saved edit or has the finished answer told. What can be
 * typed or pressed depends on whether an answer streams, a question is being edited, or the dialog
 * belongs to somebody else.
 */
import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  useContext,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { Composer } from "../kit/Composer.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { Divider } from "../kit/Divider.tsx";
import { useReturn } from "../kit/hooks/useReturn.ts";
import { TabShown } from "../kit/TabShown.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { say } from "../lib/say.ts";
import type { OpenDocumentRef } from "../nav/OpenDocumentRef.ts";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import { useUserId } from "../profile/useUserId.ts";
import { useReportOpenEntity, useReportTabTitle } from "../tabs/TabReport.tsx";
import { Dictation } from "../voice/Dictation.tsx";
import { VoiceBundlesModal } from "../voice/VoiceBundlesModal.tsx";
import { AnswerText } from "./AnswerText.tsx";
import { ChatControlsPanel } from "./ChatControlsPanel.tsx";
import { ChatHeader } from "./ChatHeader.tsx";
import type { ChatOptions } from "./chatOptions.ts";
import { DialogShareModal } from "./DialogShareModal.tsx";
import { dialogOwnership } from "./dialogOwnership.ts";
import type { DialogChange, ShownMessage } from "./dialogState.ts";
import { EditNote } from "./EditNote.tsx";
import { FragmentsScreen } from "./FragmentsScreen.tsx";
import { LongerAnswerOffer } from "./LongerAnswerOffer.tsx";
import { MessageList } from "./MessageList.tsx";
import { PauseBanner } from "./PauseBanner.tsx";
import { SlowVoiceOffer } from "./SlowVoiceOffer.tsx";
import { StreamingStatusChip } from "./StreamingStatusChip.tsx";
import { TraceModal } from "./TraceModal.tsx";
import { useAsking } from "./useAsking.ts";
import { useAutoRead } from "./useAutoRead.ts";
import { useChatOptions } from "./useChatOptions.ts";
import { COLUMN_WIDTHS, useColumnWidth } from "./useColumnWidth.ts";
import { useDialog } from "./useDialog.ts";
import { useQuestionText } from "./useQuestionText.ts";
import "./ChatScreen.css";

/** How somebody comes to a dialog, and what he brings to ask. */
export type ChatOpening = {
  /** When the pointer picked it in a list, for the last time. Whoever does that writes next; by keys one may walk on. */
  clickedAt?: number;
  /** Has just created the dialog, and is sent at once. */
  firstQuestion?: string;
  /** Is sent as soon as the dialog is open. */
  prefillQuery?: string | null;
  /**
   * Unlike prefillQuery it doesn't cause a send; with more than blanks in it, the field gets the
   * focus.
   */
  prefillDraft?: string | null;
  prefillSettings?: ChatOptions;
};

type Props = ChatOpening & {
  /** The local id. Another dialog is another screen. */
  dialogId: number;
  groupShort: string | undefined;
  headerLeading?: ReactNode;
  onBack: () => void;
  onHome: () => void;
  onOpenDocuments?: () => void;
  openViewTab?: OpenViewTab;
  onOpenDocumentRef: OpenDocumentRef;
  onUserMessage: (dialogId: number) => void;
};

/**
 * Stands outside the component, so useLiveData gets the same function on each render.
 */
const readUser = () => callDomain("group.activeUser");

/** What lies over the dialog. */
type Cover = "share" | "fragments" | { traceId: string };

/** One dialog with the assistant. */
export function ChatScreen(props: Props) {
  const { dialogId, clickedAt, groupShort, firstQuestion } = props;
  const input = useQuestionText(props);
  const [options, setOptions] = useChatOptions(input.place, props.prefillSettings);
  const { text, edited } = input;
  const isShown = useContext(TabShown);
  // While the name is still loading, or if it is blank, "Вы" stands in for it.
  const authorName = useLiveData(readUser, "groups-changed").data?.name?.trim() || "Вы";
  const userId = useUserId("dialogs-updated");

  // On opening, a prefillQuery goes first: send takes its question from the field, not from the
  // prop, so the text must be there by then. Only without such a query is an unsent text taken up.
  const { state, dispatch, answer, reload, renew, showFailure } = useDialog({
    dialogId,
    group: groupShort,
    firstQuestion,
    onOpened(opened) {
      if (props.prefillQuery?.trim()) return send();
      input.takeUnsent(opened);
    },
    onChange: follow,
  });
  const { isStreaming, pause } = state;
  const isOwn = dialogOwnership(state.dialog, userId);
  // Ownership may also be unknown. Only a definite false blocks sending; until then the field
  // stays usable, but the effect that focuses it when the tab is shown waits for a definite true.
  const isForeign = isOwn === false;
  // Its owner may have kept it for himself. One's own can still be read.
  const isWithdrawn = state.isGone === true && isForeign;
  const dialog = isWithdrawn ? null : state.dialog;
  // An empty list, not a missing one: missing messages mean loading and would show the placeholder
  // rows.
  const messages = isWithdrawn ? [] : state.messages;
  const reading = useAutoRead(dialogId, messages);
  // One line serves three sources. The first that isn't null or undefined wins, so trouble hides
  // the other two.
  const error = state.trouble ?? state.error ?? state.failure;
  useReturn(() => {
    if (isForeign) renew();
  });

  const asking = useAsking({
    dialogId,
    place: input.place,
    options,
    onAsk: () => props.onUserMessage(dialogId),
    // The error goes into the dialog's state together with its question, and the question goes
    // back to the field, since send has already cleared it.
    onFailed(error, question) {
      dispatch({ kind: "error", payload: { dialogId, message: errorMessage(error), question } });
      input.takeBack(question);
    },
  });
  // An effect event reads the current values without being a dependency, so the effect below can
  // run on mount alone. A later change of firstQuestion asks nothing.
  const askFirst = useEffectEvent(() => {
    if (firstQuestion) asking.ask(firstQuestion);
  });
  useEffect(() => askFirst(), []);

  // Reacts to changes reported by useDialog. A saved edit closes the editor only if the id matches
  // and the saved text equals what is in the field now: with "abc" saved and "abcd" typed since,
  // editing goes on. A failed question goes to takeBack if this screen is asking it, otherwise to
  // takeOver.
  function follow({ kind, payload }: DialogChange) {
    if (kind === "done") tell(payload.message);
    // Only the screen that has asked can ask again.
    if (kind === "affordance" && !asking.hasAsked()) dispatch({ kind: "offer-closed", payload: {} });
    // It was still being saved when its screen was closed.
    if (kind === "edited" && payload.message.id === edited?.id && payload.message.content === text.trim()) {
      input.endEdit();
    }
    if (kind === "error" && payload.question) {
      if (asking.isAsking(payload.question)) input.takeBack(payload.question);
      else input.takeOver(payload.question);
    }
  }

  // Waits to learn whether the answer was heard. Only if it wasn't, and the tab is shown, does the
  // text go to say, so the same answer isn't told twice.
  async function tell(message: ShownMessage) {
    const isHeard = await reading.read(message);
    if (!isHeard && isShown) say(<AnswerText text={message.content} />);
  }

  // Serves as the key of Dictation: each question sent from the field raises it, and React then
  // replaces the old instance with a fresh one.
  const [askedCount, setAskedCount] = useState(0);
  // The order of the checks matters. An edit branches off first, so an empty edit gets an error
  // message while an empty new question is silently ignored. The question is read before the field
  // is cleared, and the dialog's state is told before asking starts.
  function send() {
    const question = text.trim();
    if (edited) return saveEdit(edited);
    if (!question || isStreaming) return;
    if (isForeign) {
      return showFailure(new Error("Отправка невозможна — этот диалог создал другой пользователь."));
    }
    dispatch({ kind: "asked", payload: {} });
    input.setText("");
    setAskedCount(askedCount + 1);
    asking.ask(question);
  }

  // Locks the field and keeps Escape from ending an edit that is on its way to the server.
  const [isSaving, setIsSaving] = useState(false);
  /** Of the question that is being changed; another window or computer may have changed it, too. */
  const newestText = edited && (messages?.find(({ id }) => id === edited.id) ?? edited).content;
  // Compares the trimmed text with the newest known content, so " Hi " against "Hi" ends the edit
  // without a call. If the call fails, the edit stays open with its text and the reason is shown;
  // the lock is released either way.
  async function saveEdit(message: ShownMessage) {
    const content = text.trim();
    if (isSaving) return;
    if (!content) return showFailure(new Error("Текст не может быть пустым"));
    if (content === newestText?.trim()) return input.endEdit();
    setIsSaving(true);
    dispatch({ kind: "tried", payload: {} });
    try {
      await callDomain("chat.editMessage", { dialogId, messageId: Number(message.id), content });
      input.endEdit();
    } catch (error) {
      showFailure(error);
    } finally {
      setIsSaving(false);
    }
  }

  // Takes the banner away first and sends the command without waiting for it. A failure is shown
  // unless the caller sets byItself, which PauseBanner can pass when resuming; cancelling doesn't
  // set it.
  function endPause(command: "chat.resumePaused" | "chat.cancelPaused", { byItself = false } = {}) {
    dispatch({ kind: "pause-ended", payload: {} });
    callDomain(command, { dialogId }).catch((error) => {
      if (!byItself) showFailure(error);
    });
  }

  // Reads dialog, not state.dialog, so a withdrawn one no longer reports its id or title.
  useTabReports(dialog?.server_id, dialog?.title);
  const list = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  // A new time runs this again, so picking a dialog that is already open focuses the field once
  // more. Without a time the focus stays where it is.
  useEffect(() => {
    if (clickedAt) field.current?.focus();
  }, [clickedAt]);
  // Focuses the field when the tab comes forward, but only if nothing more specific has the focus.
  // With nothing focused, activeElement is the body, which contains the field; a focused button
  // doesn't contain it and keeps the focus.
  useEffect(() => {
    if (!isOwn || !isShown) return;
    // The tab first gives the focus back to what had it there.
    queueMicrotask(() => {
      if (document.activeElement?.contains(field.current)) field.current?.focus();
    });
  }, [isOwn, isShown]);
  const stopButton = useRef<HTMLButtonElement>(null);
  const column = useColumnWidth(groupShort);
  // The divider at the edge works in halves: a column of 800 gives it 400, and dragging it to 450
  // sets the column to 900.
  const columnWidth = column.width ?? COLUMN_WIDTHS.usual;
  const { beginEdit } = input;
  const { onOpenDocumentRef } = props;
  const [covering, setCover] = useState<Cover | null>(null);
  // Hides whatever lies over a withdrawn dialog without changing the stored choice.
  const cover = isWithdrawn ? null : covering;
  const uncover = () => setCover(null);
  // ChatMessageBubble is memoized, so this object must stay the same between renders. setCover and
  // the refs are stable, which leaves the two dependencies to decide when it is rebuilt.
  const actions = useMemo(
    () => ({
      onEdit(message: ShownMessage) {
        beginEdit(message);
        field.current?.focus();
      },
      onOpenDocumentRef,
      onOpenTrace: (traceId: string) => setCover({ traceId }),
      onShare: () => setCover("share"),
    }),
    [beginEdit, onOpenDocumentRef],
  );

  return (
    <section className="chat" style={{ "--column": `${columnWidth}px` } as CSSProperties}>
      <ChatHeader
        leading={props.headerLeading}
        group={groupShort}
        dialogServerId={dialog?.server_id}
        hasMessages={(messages?.length ?? 0) > 0}
        isStreaming={isStreaming}
        readsAloud={reading.isOn}
        onBack={props.onBack}
        onHome={props.onHome}
        onOpenDocuments={props.onOpenDocuments}
        openViewTab={props.openViewTab}
        onReload={reload}
        onShare={actions.onShare}
        onOpenFragments={() => setCover("fragments")}
        onToggleReading={reading.toggle}
        onStop={() => callDomain("chat.stop", { dialogId }).catch(showFailure)}
        stopRef={stopButton}
      />
      {error && (
        <div className="chat-error">
          <ErrorLine>{error}</ErrorLine>
        </div>
      )}
      {messages && !isWithdrawn && (
        <MessageList
          messages={messages}
          earlierCount={state.earlierCount}
          answer={answer}
          isStreaming={isStreaming}
          authorName={isForeign ? null : authorName}
          canEdit={!isForeign && !isStreaming && !edited}
          actions={actions}
          list={list}
          field={field}
        />
      )}
      {!messages && (
        <div className="messages">
          <Loading rows={4} />
        </div>
      )}
      <footer className="chat-foot" hidden={isWithdrawn}>
        <div hidden={isStreaming}>
          <SlowVoiceOffer />
        </div>
        <StreamingStatusChip answer={answer} isWorking={isStreaming && !pause} label={state.status} />
        {pause && (
          <PauseBanner
            key={`${pause.runId} ${pause.goesOn}`}
            pause={pause}
            onResume={(occasion) => endPause("chat.resumePaused", occasion)}
            onCancel={() => endPause("chat.cancelPaused")}
          />
        )}
        <Composer
          fieldRef={field}
          // The frame has room for two where the window is high enough.
          rows={1}
          // A question that was refused here would hide the reason.
          text={isForeign ? "" : text}
          onText={input.setText}
          placeholder={placeholderOf({ isEditing: edited !== null, isForeign })}
          onSend={send}
          sendLabel={edited ? "Сохранить правку" : "Отправить"}
          sendTitle={edited ? "Сохранить правку (Enter)" : "Отправить"}
          sendIcon={edited ? "check" : "arrowUp"}
          disabled={isForeign}
          locked={isStreaming || isSaving}
          autoFocus={Boolean(firstQuestion || props.prefillQuery?.trim() || props.prefillDraft?.trim())}
          onKeyDown={(event) => {
            // The stop ref is filled only while an answer streams, so at other times Tab moves on
            // as usual. Shift+Tab is left alone as well.
            if (event.key === "Tab" && !event.shiftKey && stopButton.current) {
              // It stands before all messages, and whoever waits for an answer needs nothing else.
              event.preventDefault();
              stopButton.current.focus();
            }
            // Acts only on Page Up and Page Down, so it doesn't get in the way of the Escape
            // handling that follows.
            leafThrough(event, { field: field.current, list: list.current });
            // A change that can't be saved is still needed.
            if (event.key !== "Escape" || !edited || isSaving) return;
            event.preventDefault();
            input.endEdit();
          }}
          tools={
            <Dictation
              // Until the answer begins, the rest of what was said would still get into the next question.
              key={askedCount}
              field={field}
              text={text}
              onText={input.setText}
              disabled={isForeign || isStreaming || edited !== null}
            />
          }
          above={
            edited ? (
              <EditNote
                isSaving={isSaving}
                isOutdated={newestText !== edited.content && newestText !== text.trim()}
                onCancel={() => {
                  // Ending the edit removes this note along with the button that was pressed, so
                  // the focus is put into the field explicitly.
                  input.endEdit();
                  field.current?.focus();
                }}
              />
            ) : (
              <ChatControlsPanel
                options={options}
                onChange={setOptions}
                field={field}
                text={text}
                onText={input.setText}
                isStreaming={isStreaming}
                tagWarn={asking.tagWarn}
              >
                {state.hasOffer && !isStreaming && (
                  <LongerAnswerOffer
                    onAccept={() => {
                      // The same signal as in send, but here the field isn't cleared: a question
                      // already typed stays.
                      dispatch({ kind: "asked", payload: {} });
                      asking.askAgainAtLength();
                    }}
                    onClose={() => dispatch({ kind: "offer-closed", payload: {} })}
                  />
                )}
              </ChatControlsPanel>
            )
          }
        />
      </footer>
      <div className="chat-column-edge">
        {/* The column is centred: its edge is half its width from the middle. */}
        <Divider
          label="Изменить ширину сообщений"
          title="Потяните, чтобы изменить ширину сообщений. Двойной клик — сброс"
          width={columnWidth / 2}
          min={COLUMN_WIDTHS.min / 2}
          max={COLUMN_WIDTHS.max / 2}
          onMove={(half) => column.setWidth(2 * half)}
          onMoved={(half) => column.keepWidth(2 * half)}
          onReset={column.resetWidth}
        />
      </div>
      {cover === "share" && (
        <DialogShareModal
          dialogId={dialogId}
          accessLevel={dialog?.access_level ?? "group_members"}
          shareHash={dialog?.share_link_hash ?? null}
          onUpdated={(access) => dispatch({ kind: "shared", payload: access })}
          onClose={uncover}
        />
      )}
      {cover === "fragments" && (
        <FragmentsScreen dialogId={dialogId} onOpenDocumentRef={onOpenDocumentRef} onClose={uncover} />
      )}
      {typeof cover === "object" && cover && <TraceModal traceId={cover.traceId} onClose={uncover} />}
      {reading.lacksVoices && <VoiceBundlesModal onClose={reading.onVoicesClosed} />}
    </section>
  );
}

/**
 * Editing is checked first and wins if both are true.
 */
function placeholderOf({ isEditing, isForeign }: { isEditing: boolean; isForeign: boolean }) {
  if (isEditing) return "Изменение сообщения…";
  return isForeign ? "Это чужой диалог. Отправка невозможна." : "Вопрос…";
}

/** Page Up and Page Down mean the messages, unless the question itself has lines out of sight. */
function leafThrough(
  event: KeyboardEvent,
  { field, list }: { field: HTMLElement | null; list: HTMLElement | null },
) {
  // Gives the share of the list's height to move by; other keys give undefined. At 0.9 a list 600
  // high moves by 540, so 60 of the old view stay visible and the reader keeps his place.
  const pages = { PageUp: -0.9, PageDown: 0.9 }[event.key];
  const isPlain = !(event.shiftKey || event.ctrlKey || event.altKey);
  // Sizes are rounded, and a text of another size may seem higher by a pixel.
  const isWhole = field && field.scrollHeight <= field.clientHeight + 1;
  // A missing field counts as not whole, so without it the keys keep their usual meaning, as they
  // do with Shift, Ctrl or Alt.
  if (!pages || !list || !isPlain || !isWhole) return;
  // Keeps the browser from applying the key to the field as well.
  event.preventDefault();
  list.scrollBy(0, pages * list.clientHeight);
}

/**
 * Tells the tab which dialog it holds and what it is called. Two effects keep these apart, so a
 * new title doesn't report the entity again. Both clean up with null, on a change and when the
 * screen closes, so the tab doesn't go on naming a dialog that is gone.
 */
function useTabReports(serverId: number | null | undefined, title: string | null | undefined) {
  const reportEntity = useReportOpenEntity();
  const reportTitle = useReportTabTitle();
  useEffect(() => {
    // Without a server id nothing is reported, and so there is nothing to take back.
    if (!serverId) return;
    reportEntity("chat", serverId);
    return () => reportEntity(null, null);
  }, [serverId, reportEntity]);
  useEffect(() => {
    // An empty title counts as none.
    reportTitle(title || null);
    return () => reportTitle(null);
  }, [title, reportTitle]);
}
