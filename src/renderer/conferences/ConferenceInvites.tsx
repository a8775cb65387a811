/*
 * Shows the guest or the moderator link of a conference and lets the user copy it, copy it within
 * a ready message, show it as a QR code or replace it. The chosen kind decides the link, the hint
 * and whether copying the link or the message asks first. Work runs through the commands passed
 * in, so its progress is read from their running set, while the tick after a copy is local and
 * times out. The functions at the end only build texts.
 */
import { useState } from "react";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { buildConferenceAppLink, buildConferenceRedirectUrl } from "../../domain/utils/conferenceAppLink.ts";
import { Block } from "../kit/Block.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { useTimedState } from "../kit/hooks/useTimedState.ts";
import { copyText } from "../lib/copyText.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { buildConferenceInviteText } from "./buildConferenceInviteText.ts";
import { GuestLinkAccessLevels } from "./conferenceChoices.ts";
import { formatConferenceDateTime } from "./conferenceTimes.ts";
import { QrModal } from "./QrModal.tsx";
import { describeRecurrenceRule } from "./recurrenceRule.ts";
import type { ConferenceCommands } from "./useConference.ts";
import "./ConferenceInvites.css";

type Kind = "guest" | "moderator";

/**
 * The types come from the answer to "conf.get", so the block follows that answer if it changes.
 */
type Props = Pick<Answer<"conf.get">, "conference" | "guestUrl" | "moderatorUrl"> & {
  commands: ConferenceCommands;
};

/**
 * How long a button keeps its tick and its changed label after a copy.
 */
const COPIED_MS = 2000;
const NO_LINK_YET = "Ссылка появится после синхронизации";

const KINDS = [
  {
    value: "guest",
    label: "Гостям",
    icon: "users",
    title: "Ссылка для гостей — вход в видеоконференцию без аккаунта",
  },
  {
    value: "moderator",
    label: "Модератору",
    icon: "shieldCheck",
    title: "Ссылка для ведущего — управление видеоконференцией без входа в Korvan",
  },
] as const;

/** The links that let people in without an account. */
export function ConferenceInvites({ conference, guestUrl, moderatorUrl, commands }: Props) {
  const [kind, setKind] = useState<Kind>("guest");
  // Names the one button that shows the tick. A single value, not a flag for each button, means
  // that a new copy takes the tick from the previous one.
  const [copied, setCopied] = useTimedState<"link" | "text" | "appLink" | null>(null, COPIED_MS);
  // The QR window is given guestUrl, not the link of the chosen kind, and its button is drawn for
  // guests alone.
  const [hasQr, setHasQr] = useState(false);
  const question = useQuestion();
  const { running, run } = commands;

  const isModerator = kind === "moderator";
  // May be empty; the block then shows NO_LINK_YET in place of the link and its buttons.
  const url = isModerator ? moderatorUrl : guestUrl;
  // Concerns guests alone: the moderator link is offered at any access level. When closed, the
  // explanation replaces the link even if a guest URL exists.
  const isClosed = !isModerator && !GuestLinkAccessLevels.includes(conference.access_level);

  const copy = (what: NonNullable<typeof copied>, text: string) =>
    run("copy", async () => {
      // copyText reports failure by its result, so it is turned into an error here. That also
      // skips setCopied, and the tick appears only after a real copy.
      if (!(await copyText(text))) throw new Error("Не удалось скопировать — попробуйте ещё раз");
      setCopied(what);
    });

  /** Whoever has the link of moderators leads the meeting, so it is not given away by a slip of the hand. */
  function askAndCopy(title: string, ...copying: Parameters<typeof copy>) {
    // Guests' links are copied at once, with no question.
    if (!isModerator) return copy(...copying);
    question.ask({
      title,
      text: "Эта ссылка даёт управление видеоконференцией без входа в Korvan. Передавайте только тем, кто будет вести видеоконференцию.",
      confirmLabel: "Скопировать",
      tone: "accent",
      // Runs on confirmation with the same arguments a direct copy would get, so both ways end in
      // the same tick.
      act: () => copy(...copying),
    });
  }

  // Asks first, because replacing the link cuts off everyone who holds the old one. The kind is
  // sent along to say which of the two links to replace, and the name "newLink" is what the
  // refresh button looks for in running to show itself busy.
  const askForNewLink = () =>
    question.ask({
      title: "Обновить ссылку?",
      text: "Старая ссылка перестанет работать — всем, у кого она есть, понадобится новая.",
      confirmLabel: "Обновить",
      tone: "accent",
      isFinal: true,
      act: () => commands.change("newLink", () => callDomain("conf.regenLink", { id: conference.id, kind })),
    });

  // The redirect address is preferred, and the direct app link is taken only if that one can't be
  // built. Without a url there is no app link, and its button is left out.
  const appLink = url && (buildConferenceRedirectUrl(url) ?? buildConferenceAppLink(url));
  return (
    <Block
      title="Приглашения"
      commands={
        <Segments
          label="Кому ссылка"
          options={KINDS}
          value={kind}
          onChange={(kind) => {
            setKind(kind);
            // Otherwise a tick earned by the guest link would stand beside the moderator link for
            // the rest of its two seconds.
            setCopied(null);
          }}
        />
      }
    >
      <div className="invite">
        {isClosed || !url ? (
          <span className="invite-none">{isClosed ? closedText(conference) : NO_LINK_YET}</span>
        ) : (
          <>
            <span className="ellipsis">{url}</span>
            <span className="invite-copy">
              <Button
                small
                icon={copied === "link" ? "check" : "link"}
                iconSize={13}
                title="Скопировать ссылку"
                longestLabel="Ведущего скопирована"
                onClick={() => askAndCopy("Скопировать ссылку модератора?", "link", url)}
              >
                {copied === "link"
                  ? isModerator
                    ? "Ведущего скопирована"
                    : "Гостевая скопирована"
                  : "Скопировать ссылку"}
              </Button>
              <Button
                small
                icon={copied === "text" ? "check" : "copy"}
                iconSize={13}
                title="Скопировать готовый текст для мессенджера — название, время и ссылка одним сообщением"
                longestLabel="скопировано"
                onClick={() =>
                  askAndCopy(
                    "Скопировать приглашение для ведущего?",
                    "text",
                    invitation(conference, url, kind),
                  )
                }
              >
                {copied === "text" ? "скопировано" : "с текстом"}
              </Button>
            </span>
            {appLink && (
              <IconButton
                icon={copied === "appLink" ? "check" : "link2"}
                label="Скопировать ссылку для приложения"
                title="Скопировать ссылку-приглашение для приложения: у того, у кого установлено Korvan, откроется приложение, остальным — страница входа на сайте. Ссылку можно просто переслать в мессенджере."
                onClick={() => copy("appLink", appLink)}
              />
            )}
            {!isModerator && (
              <IconButton icon="qrCode" label="Показать QR-код" onClick={() => setHasQr(true)} />
            )}
            <IconButton
              icon="refreshCw"
              label="Обновить ссылку"
              title="Обновить ссылку — старая перестанет работать"
              busy={running.has("newLink")}
              onClick={askForNewLink}
            />
          </>
        )}
      </div>
      <p className="note">{hintAbout(conference, { isModerator, isClosed })}</p>
      {question.question}
      {hasQr && guestUrl && (
        <QrModal
          url={guestUrl}
          title="Гостевая ссылка — QR"
          hint="Наведите камеру телефона: откроется страница входа в видеоконференцию — без аккаунта."
          onClose={() => setHasQr(false)}
        />
      )}
    </Block>
  );
}

/**
 * Makes the message that is copied in place of the bare link. The password is passed on for both
 * kinds, along with a flag that tells whether the link is for a moderator.
 */
function invitation(conference: ConferenceRow, url: string, kind: Kind) {
  const { title, conference_type, scheduled_at, recurrence_rule, guest_password } = conference;
  // May come out empty when nothing is scheduled; the line is then dropped below.
  const start = formatConferenceDateTime(scheduled_at);
  // The start of a series may have passed.
  const times = [start && `Начало: ${start}`, describeRecurrenceRule(recurrence_rule)];
  // A persistent conference has no time to name, so its schedule is ignored. Otherwise the start
  // and the recurrence take a line each, and an absent one leaves no blank line: with a rule but
  // no start, the text is the rule alone.
  const when = conference_type === "persistent" ? "Вход в любое время" : times.filter(Boolean).join("\n");
  return buildConferenceInviteText({
    title,
    when,
    url,
    password: guest_password,
    moderator: kind === "moderator",
  });
}

/**
 * Meant for a closed conference: any level but "invitation_only" is worded as one for the group.
 */
const closedText = ({ access_level }: ConferenceRow) =>
  `Гостевой вход закрыт: видеоконференция только для ${
    access_level === "invitation_only" ? "приглашённых" : "участников группы"
  } — ссылка для гостей работать не будет.`;

function hintAbout(
  { access_level }: ConferenceRow,
  { isModerator, isClosed }: { isModerator: boolean; isClosed: boolean },
) {
  // Comes first, since the access level doesn't matter to the moderator link.
  if (isModerator) {
    return "Даёт управление видеоконференцией без входа в Korvan. Передавайте только тем, кто будет вести видеоконференцию.";
  }
  if (!isClosed) {
    return "Человек с этой ссылкой войдёт в видеоконференцию в браузере — без аккаунта и установки приложения.";
  }
  // Only closed guest entry gets this far.
  return access_level === "invitation_only"
    ? "Вход только из приложения — для вас и людей из списка «Участники». Ссылку для гостей создать нельзя."
    : "Вход из приложения — для участников группы. Ссылку для гостей создать нельзя.";
}
