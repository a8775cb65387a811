/*
 * Draws the page of one conference from what the parent hands in: its facts, the right to manage
 * links, the commands and the callbacks. Joining, editing and ending go up through callbacks,
 * while the sections below get `commands` and work with them directly. `commands.running` and
 * `commands.error` come back down as busy buttons and the error line. Ending alone passes through
 * a question first.
 */
import type { ConferenceGetResult } from "../../main-domain/conferenceCommands.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { ConferenceFacts } from "./ConferenceFacts.tsx";
import { ConferenceInvites } from "./ConferenceInvites.tsx";
import { ConferenceMarks } from "./ConferenceMarks.tsx";
import { ConferenceMembers } from "./ConferenceMembers.tsx";
import { ConferenceRecordings } from "./ConferenceRecordings.tsx";
import {
  ConferenceAccessBadgeLabels,
  ConferenceAccessIcons,
  conferenceStatusLabel,
  conferenceWhenLine,
} from "./conferenceLabels.ts";
import { LiveDot } from "./LiveDot.tsx";
import type { ConferenceCommands } from "./useConference.ts";
import type { OpenTranscript } from "./useTranscript.tsx";
import "./ConferenceDetail.css";

/**
 * The fetched result lies flat among the props, so `{...props}` hands invitations and recordings
 * all of it together with the commands and callbacks.
 */
type Props = ConferenceGetResult & {
  commands: ConferenceCommands;
  onJoin: () => void;
  onEdit: () => void;
  /**
   * Called only once the question has been confirmed, so the parent needn't ask again.
   */
  onEnd: () => void;
  onOpenTranscript: OpenTranscript;
};

/** The way in, then people and invitations, then what was recorded; what one only looks up stands beside it. */
export function ConferenceDetail(props: Props) {
  const { conference, canManageLinks, commands } = props;
  const { running, error } = commands;
  const { text, live } = conferenceStatusLabel(conference);
  // Measured against the moment of this drawing; no timer here moves it on.
  const when = conferenceWhenLine(conference, new Date());
  const access = conference.access_level;
  // One mark or two: without a time line the clock is left out, and the access level is there in
  // either case. `as const` keeps the icon's name a literal, which would otherwise widen to a
  // plain string.
  const marks = [
    ...(when ? [{ icon: "clock" as const, text: when }] : []),
    {
      icon: ConferenceAccessIcons[access],
      text: ConferenceAccessBadgeLabels[access],
      title: "Уровень доступа к видеоконференции",
    },
  ];
  // The hook only prepares the question. It shows because `ending.question` is drawn at the bottom
  // of the page; without that, `ask` would have nowhere to appear.
  const ending = useQuestion();
  const askToEnd = () =>
    ending.ask({
      title: "Завершить видеоконференцию?",
      text: "Все участники будут отключены. Это действие необратимо.",
      confirmLabel: "Завершить",
      // The async wrapper makes a promise of whatever `onEnd` returns, and a rejection of what it
      // throws.
      act: async () => props.onEnd(),
    });

  return (
    <div className="conference-page">
      <div>
        <section className="conference-hero" aria-label={conference.title}>
          <div>
            <p className={live ? "conference-status live" : "conference-status"}>
              {live && <LiveDot />}
              {text}
            </p>
            <p className="thing-name">{conference.title}</p>
            <ConferenceMarks marks={marks} />
          </div>
          <div className="row">
            <Button
              tone="accent"
              icon="play"
              iconSize={15}
              title="Войти в комнату видеоконференции — откроется окном внутри приложения"
              busy={running.has("join")}
              busyLabel="Входим…"
              onClick={props.onJoin}
            >
              Войти
            </Button>
            <Button title="Изменить название, время и настройки видеоконференции" onClick={props.onEdit}>
              Изменить
            </Button>
            {live && (
              <Button
                tone="ghost-danger"
                title="Завершить видеоконференцию для всех участников (спросит подтверждение)"
                busy={running.has("end")}
                busyLabel="Завершаем…"
                onClick={askToEnd}
              >
                Завершить
              </Button>
            )}
          </div>
        </section>
        <div className="conference-main">
          {canManageLinks && (
            <>
              <ConferenceMembers conference={conference} commands={commands} />
              <ConferenceInvites {...props} />
            </>
          )}
          <ConferenceRecordings {...props} />
        </div>
        <ConferenceFacts conference={conference} />
      </div>
      {error && (
        <div className="conference-error">
          <ErrorLine>{error}</ErrorLine>
        </div>
      )}
      {ending.question}
    </div>
  );
}
