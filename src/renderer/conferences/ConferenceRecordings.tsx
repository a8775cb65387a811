/*
 * Draws the recordings of one conference as a block of rows and lets the user refresh, publish,
 * delete, watch and transcribe them. The rows come in through props; a command goes to callDomain
 * under a text key, and buttons look such keys up in running to show themselves busy or disabled.
 * Beside the user's commands, useNewRecordings asks the domain on timers and then calls
 * commands.reload, so that the rows are read anew. Deleting and transcribing everything first pass
 * through the question that the block draws below its list.
 */
import { useEffect, useEffectEvent } from "react";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import type { ConferenceRecordingRow } from "../../domain/repositories/conferenceRecordings.ts";
import { Block } from "../kit/Block.tsx";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { WaveLine } from "../kit/controls/Wave.tsx";
import { useEvery } from "../kit/hooks/useEvery.ts";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { callDomain, openInBrowser } from "../lib/desktopBridge.ts";
import { participantsCountText, RecordingStateLabels } from "./conferenceLabels.ts";
import { formatRecordingDate, formatRecordingDuration } from "./conferenceTimes.ts";
import {
  lacksTranscript,
  recordingsCountWord,
  transcriptButtonLabel,
  transcriptProgress,
} from "./recordingTexts.ts";
import type { ConferenceCommands } from "./useConference.ts";
import type { OpenTranscript } from "./useTranscript.tsx";
import "./ConferenceRecordings.css";

type Props = {
  conference: ConferenceRow;
  recordings: ConferenceRecordingRow[];
  /**
   * Gates publishing and deleting. Watching and transcribing do not depend on it.
   */
  canManageLinks: boolean;
  commands: ConferenceCommands;
  /**
   * Gets the whole row, and { asText: true } when the text is wanted instead of the page of the
   * document.
   */
  onOpenTranscript: OpenTranscript;
};

/**
 * Between two looks while a transcript is being made: 12 seconds, as somebody may be watching the
 * progress.
 */
const TRANSCRIBING_MS = 12_000;
/**
 * Between two looks for new recordings: 300 seconds, that is five minutes.
 */
const NEW_RECORDINGS_MS = 300_000;

/** What was recorded, and what was said there. */
export function ConferenceRecordings(props: Props) {
  const { conference, recordings, commands } = props;
  // A conference without a server_id gets neither the commands in the heading nor the timed search
  // for new recordings.
  const { id, server_id } = conference;
  const { running, change } = commands;
  useNewRecordings(props);

  const question = useQuestion();
  // Decides whether the button for all is drawn, and stands in its question. The command itself
  // sends just the id of the conference, so this number does not limit what gets transcribed.
  const waiting = recordings.filter(lacksTranscript).length;
  const askToTranscribeAll = () =>
    question.ask({
      title: "Расшифровать все?",
      text: `Поставить расшифровку для ${waiting} ${recordingsCountWord(waiting)} без стенограммы?`,
      confirmLabel: "Расшифровать",
      tone: "accent",
      // While this key is running, the transcribe buttons of the single rows are disabled too, so
      // that a recording is not started twice from here.
      act: () => change("transcribeAll", () => callDomain("conf.transcribeAll", { id })),
    });
  // Renamed on the way in, because id already means the conference in this scope and the call
  // needs both.
  const askToDelete = ({ id: recordingId }: ConferenceRecordingRow) =>
    question.ask({
      title: "Удалить запись?",
      text: "Запись будет удалена с сервера записей — восстановить её будет невозможно.",
      // Publishing runs under the same key. While "recording 7" is running, both the publish and
      // the delete button of row 7 are disabled, and the other rows stay usable.
      act: () =>
        change(`recording ${recordingId}`, () => callDomain("conf.recordingDelete", { id, recordingId })),
    });

  return (
    <Block
      title={`Записи (${recordings.length})`}
      commands={
        server_id !== null && (
          <>
            {waiting > 0 && (
              <Button
                tone="ghost"
                small
                title="Поставить расшифровку для всех записей без стенограммы"
                busy={running.has("transcribeAll")}
                busyLabel="Запуск…"
                onClick={askToTranscribeAll}
              >
                Расшифровать все
              </Button>
            )}
            <Button
              tone="ghost"
              small
              aria-label="Обновить записи"
              title="Проверить новые записи на сервере"
              icon="refreshCw"
              iconSize={13}
              busy={running.has("findRecordings")}
              busyLabel="Обновить"
              onClick={() => change("findRecordings", () => callDomain("conf.syncRecordings", { id }))}
            >
              Обновить
            </Button>
          </>
        )
      }
    >
      {recordings.length === 0 ? (
        <p className="note">Записей пока нет.</p>
      ) : (
        <ul className="recordings">
          {recordings.map((recording) => (
            <Recording
              key={recording.id}
              {...props}
              recording={recording}
              onDelete={() => askToDelete(recording)}
            />
          ))}
        </ul>
      )}
      {question.question}
    </Block>
  );
}

/** Looks for what the server has by now; the user waits for none of it, so a failure only means the next turn. */
function useNewRecordings({ conference: { id, server_id }, recordings, commands }: Props) {
  // Calls the domain directly instead of through change or run, so no key of this component's
  // buttons is involved and none of them turns busy. The rows are reloaded after a successful
  // call; a rejected one is dropped.
  const look = async (command: "conf.syncRecordings" | "conf.refreshRecordings") => {
    await callDomain(command, { id }).then(commands.reload, () => {});
  };
  // Worked out from the rows on each render. Once a reload brings the last "processing" row in
  // another state, the short interval gives way to null.
  const isTranscribing = recordings.some(({ transcript_status }) => transcript_status === "processing");
  useEvery(isTranscribing ? TRANSCRIBING_MS : null, () => look("conf.refreshRecordings"));

  const isOnServer = server_id !== null;
  useEvery(isOnServer ? NEW_RECORDINGS_MS : null, () => look("conf.syncRecordings"));
  // Reads the id and commands of the latest render without making them dependencies. As
  // dependencies, they could start the effect below again whenever their identity changed.
  const lookAtOnce = useEffectEvent(() => look("conf.syncRecordings"));
  useEffect(() => {
    // Runs when the block appears, and again if a conference gets its server_id while it is on
    // view. Without it the first look would be left to the five-minute timer.
    if (isOnServer) lookAtOnce();
  }, [isOnServer]);
}

/**
 * The props of the block are passed on whole; onDelete is already bound to its row and asks before
 * it deletes.
 */
type RecordingProps = Props & { recording: ConferenceRecordingRow; onDelete: () => void };

/**
 * Two independent values shape a row: state chooses the badge and whether the recording can be
 * managed or watched, transcript_status chooses between opening the transcript, its progress and
 * the button that starts it.
 */
function Recording({
  conference: { id },
  recording,
  canManageLinks,
  commands: { running, run, change },
  onOpenTranscript,
  onDelete,
}: RecordingProps) {
  const { id: recordingId, state, playback_url, participants_count, transcript_status } = recording;
  // This is the state on view, and the publish command sends it as it is, not the wanted one: a
  // click on "Скрыть" sends true.
  const isPublished = state === "published";
  // A count of 0 or null stays falsy here and is filtered out below, so the line then shows the
  // date alone, without a trailing dot.
  const people = participants_count && participantsCountText(participants_count);
  // No button here runs a command under this key itself; opening is left to onOpenTranscript. The
  // key makes the first button busy and disables the second, so the two ways of opening do not
  // overlap.
  const isOpening = running.has(`transcript ${recordingId}`);
  // A failed transcript shares the start button with one that was never asked for. Just the
  // wording differs; the command is the same.
  const hasFailed = transcript_status === "failed";
  const isChanging = running.has(`recording ${recordingId}`);

  return (
    <li>
      <Badge tone={isPublished ? "success" : state === "processing" ? "warning" : "muted"}>
        {RecordingStateLabels[state ?? ""] ?? state ?? "—"}
      </Badge>
      <span className="tabular">{formatRecordingDuration(recording.duration_seconds)}</span>
      <span className="ellipsis">
        {[formatRecordingDate(recording.started_at), people].filter(Boolean).join(" · ")}
      </span>
      {canManageLinks && state && state !== "deleted" && (
        <span className="recording-commands">
          <Button
            tone="ghost"
            small
            title={isPublished ? "Скрыть запись от участников" : "Сделать запись доступной участникам"}
            disabled={isChanging}
            onClick={() =>
              change(`recording ${recordingId}`, () =>
                callDomain("conf.recordingPublish", { id, recordingId, isPublished }),
              )
            }
          >
            {isPublished ? "Скрыть" : "Опубликовать"}
          </Button>
          <IconButton
            icon="trash2"
            size={14}
            label="Удалить запись"
            disabled={isChanging}
            onClick={onDelete}
          />
        </span>
      )}
      <span className="recording-texts">
        {playback_url && isPublished && (
          <Button
            tone="ghost"
            small
            icon="play"
            iconSize={13}
            title="Открыть запись"
            onClick={() => run("watch", () => openInBrowser(playback_url))}
          >
            Открыть
          </Button>
        )}
        {transcript_status === "ready" ? (
          <>
            <Button
              tone="ghost"
              small
              icon="fileText"
              iconSize={13}
              title="Открыть страницу документа-стенограммы — внутри приложения"
              busy={isOpening}
              busyLabel="Открываем…"
              onClick={() => onOpenTranscript(recording)}
            >
              {transcriptButtonLabel(recording)}
            </Button>
            <Button
              tone="ghost"
              small
              icon="bookOpen"
              iconSize={13}
              title="Открыть текст стенограммы сразу — внутри приложения"
              disabled={isOpening}
              onClick={() => onOpenTranscript(recording, { asText: true })}
            >
              Открыть текст
            </Button>
          </>
        ) : transcript_status === "processing" ? (
          <WaveLine>{transcriptProgress(recording)}</WaveLine>
        ) : (
          <Button
            tone="ghost"
            small
            icon="fileText"
            iconSize={13}
            title={
              hasFailed
                ? "Расшифровка не удалась — попробовать снова"
                : "Расшифровать запись — получится текстовая стенограмма"
            }
            busy={running.has(`transcribe ${recordingId}`)}
            busyLabel="Запуск…"
            disabled={running.has("transcribeAll")}
            onClick={() =>
              change(`transcribe ${recordingId}`, () =>
                callDomain("conf.transcribeRecording", { id, recordingId }),
              )
            }
          >
            {hasFailed ? "Не удалось — повторить" : "Расшифровать"}
          </Button>
        )}
      </span>
    </li>
  );
}
