/*
 * Draws the side column of a conference: a block of facts, then a block with the description when
 * there is one. Fields without a value leave out their row, while recording mode, start notice and
 * access are shown for every conference. The guest password goes through GuestPassword, which
 * keeps it masked until the user asks to see it.
 */
import { useState } from "react";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { Block } from "../kit/Block.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Fact, Facts } from "../kit/Facts.tsx";
import { ConferenceAccessLabels, RecordingModeLabels } from "./conferenceLabels.ts";
import { formatConferenceDateTime } from "./conferenceTimes.ts";
import { describeRecurrenceRule } from "./recurrenceRule.ts";

/** What one only looks up. */
export function ConferenceFacts({ conference }: { conference: ConferenceRow }) {
  // Numbers are tested with !! below because React prints a bare 0: a duration_minutes of 0 must
  // give no row, not a stray "0". Strings need no such care, as an empty one renders nothing.
  const { scheduled_at, duration_minutes, recurrence_rule, max_participants } = conference;
  const { description, welcome_message, guest_password } = conference;
  return (
    <div className="conference-side">
      <Block title="О видеоконференции">
        <Facts>
          {scheduled_at && <Fact name="Начало">{formatConferenceDateTime(scheduled_at)}</Fact>}
          {!!duration_minutes && <Fact name="Длительность">{duration_minutes} мин</Fact>}
          {recurrence_rule && <Fact name="Повторение">{describeRecurrenceRule(recurrence_rule)}</Fact>}
          {!!max_participants && <Fact name="Макс. участников">{max_participants}</Fact>}
          <Fact name="Запись">{RecordingModeLabels[conference.recording_mode]}</Fact>
          <Fact name="Уведомление о старте">{conference.notify_on_start ? "Включено" : "Выключено"}</Fact>
          <Fact name="Доступ">{ConferenceAccessLabels[conference.access_level]}</Fact>
          {welcome_message && <Fact name="Приветствие">{welcome_message}</Fact>}
          {guest_password && (
            <Fact name="Пароль гостям">
              <GuestPassword>{guest_password}</GuestPassword>
            </Fact>
          )}
        </Facts>
      </Block>
      {description && (
        <Block title="Описание">
          <p className="conference-description">{description}</p>
        </Block>
      )}
    </div>
  );
}

/**
 * The mask is six dots whatever the password is, so it doesn't give away the length. Being shown
 * is local state, so a newly mounted row starts masked again.
 */
function GuestPassword({ children }: { children: string }) {
  const [isShown, setIsShown] = useState(false);
  return (
    <span className="guest-password">
      {isShown ? <code>{children}</code> : "••••••"}
      <IconButton
        icon={isShown ? "eyeOff" : "eye"}
        size={14}
        label={isShown ? "Скрыть пароль" : "Показать пароль"}
        onClick={() => setIsShown(!isShown)}
      />
    </span>
  );
}
