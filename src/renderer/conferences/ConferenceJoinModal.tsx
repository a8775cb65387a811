/*
 * Lets the user paste an invite link, see which conference it leads to, and then join it, claim it
 * or open it in the browser. It works in two steps: check fills found, and only then do the name
 * field and the join button appear. Any edit of the link empties found and takes the user back to
 * the first step. A counter in a ref makes sure that a slow answer about an earlier link is
 * dropped.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { meetingIdOf } from "../../domain/utils/meetingIdOf.ts";
import { SITE_ADDRESS } from "../../domain/utils/settings.ts";
import { Button } from "../kit/controls/Button.tsx";
import { DoneLine } from "../kit/controls/DoneLine.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { SentFields } from "../kit/controls/SentFields.tsx";
import { useCommands } from "../kit/hooks/useCommands.ts";
import { useFields } from "../kit/hooks/useFields.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { type Answer, callDomain, openInBrowser } from "../lib/desktopBridge.ts";
import { FoundConference } from "./FoundConference.tsx";
import { useConferenceRoom } from "./useConferenceRoom.tsx";
import "./ConferenceJoinModal.css";

type Found = Answer<"conf.linkInfo">;

type Props = {
  /** An invitation that was followed: it is looked up at once. */
  initialUrl?: string;
  onClose: () => void;
  /** The conference is among the user's own now. */
  onClaimed?: () => void;
};

const IS_OVER = "Эта видеоконференция уже завершилась";
const CAN_BEGIN_AGAIN = "Видеоконференция завершена — по ссылке ведущего её можно запустить заново";

/** Joins a conference by its invite link, whichever group it belongs to. */
export function ConferenceJoinModal({ initialUrl = "", onClose, onClaimed }: Props) {
  const [link, setLink] = useState(initialUrl);
  // Null until the link has been checked. It decides what submitting the form does and which
  // buttons are drawn.
  const [found, setFound] = useState<Found | null>(null);
  const { values, field } = useFields({ name: "", password: "" });
  const [isClaimed, setIsClaimed] = useState(false);
  const { running, error, run, forgetError } = useCommands<"check" | "join" | "claim" | "browser">();
  // The four commands share this flag, so while one runs the action buttons are disabled.
  const isBusy = running.size > 0;
  const room = useConferenceRoom(onClose);
  const url = link.trim();

  // Goes up with each edit of the link. A ref, not state, because a check that is already waiting
  // must see the newest number, not that of its own render.
  const newestLink = useRef(0);
  const check = () =>
    run("check", async () => {
      if (!url) throw new Error("Вставьте ссылку на видеоконференцию");
      // If the check starts at 3 and the user types one more character, the counter is 4 when the
      // answer arrives, and the answer is ignored.
      const turn = newestLink.current;
      try {
        const answer = await callDomain("conf.linkInfo", { url });
        // An answer about another link would send the user to the wrong server.
        if (turn === newestLink.current) setFound(answer);
      } catch (error) {
        // A failure about an old link is dropped silently too, or its message would appear beside
        // the new one.
        if (turn !== newestLink.current) return;
        // A repeated check may fail after an earlier one succeeded; the old result must not stay
        // open for joining.
        setFound(null);
        throw error;
      }
    });
  // Lets the effect call the current check without depending on it, so that typing doesn't start a
  // new lookup.
  const checkInvitation = useEffectEvent(check);
  useEffect(() => {
    if (initialUrl) checkInvitation();
  }, [initialUrl]);

  const info = found?.info;
  const isModerator = found?.kind === "moderator";
  // A persistent conference is never over: its "ended" means only that no meeting is running now.
  const isOver = info?.status === "ended" && info.conference_type !== "persistent";

  // Takes the found conference as an argument, so its fields need no null checks. The name and
  // password are checked before anything is sent.
  const join = ({ info, viaGroup, anon }: Found) =>
    run("join", async () => {
      const fullName = values.name.trim();
      const password = values.password.trim();
      if (!fullName) throw new Error("Введите, как вас представить");
      if (info?.requires_password && !password) {
        throw new Error("Эта видеоконференция входит по паролю — введите его");
      }
      // Uses the same trimmed link that was checked. An empty password is sent as undefined, and
      // viaGroup and anon go back just as the lookup gave them.
      const { url: roomUrl } = await callDomain("conf.linkJoin", {
        url,
        fullName,
        password: password || undefined,
        viaGroup,
        anon,
      });
      // Only in the group of this window the number is that of the conference.
      const serverId = viaGroup || anon ? null : info?.id;
      const ids = { serverId, meetingId: meetingIdOf(roomUrl), viaGroup };
      // The window closes only if the room did open. Otherwise it stays, with the fields filled in
      // and the room's notice at the bottom.
      if (await room.open(roomUrl, ids, info?.title)) onClose();
    });

  const claim = () =>
    run("claim", async () => {
      await callDomain("conf.linkClaim", { url });
      // Hides the claim button and shows the line that says it is done. It is set after the call,
      // so a refused claim can be tried again.
      setIsClaimed(true);
      onClaimed?.();
    });

  // The error of a command goes before the standing message about an ended conference. That
  // message differs by kind, since a moderator may start the meeting again and a guest may not.
  const problem = error ?? (isOver ? (isModerator ? CAN_BEGIN_AGAIN : IS_OVER) : null);
  // Offered for a guest link that came neither through a group nor anonymously, and only until it
  // has been claimed.
  const canClaim = found && !isModerator && !found.viaGroup && !found.anon && !isClaimed;
  const { browserUrl } = found ?? {};
  return (
    <ModalFrame
      title="Войти по ссылке"
      width={560}
      grows
      closeOnBackdrop={false}
      onClose={onClose}
      onSubmit={() => {
        // The form can also be submitted with Enter, which must not start a second command beside
        // a running one.
        if (isBusy) return;
        // One submit serves both steps: it checks the link first and joins once something is
        // found. An ended conference lets only a moderator through, by the same rule that disables
        // the button.
        if (!found) check();
        else if (!isOver || isModerator) join(found);
      }}
      aside={
        found?.anon &&
        browserUrl && (
          <Button
            tone="ghost"
            icon="externalLink"
            disabled={isBusy}
            onClick={() =>
              run("browser", async () => {
                await openInBrowser(browserUrl);
                onClose();
              })
            }
          >
            Открыть в браузере
          </Button>
        )
      }
      actions={
        <>
          <Button disabled={isBusy} onClick={onClose}>
            Закрыть
          </Button>
          {canClaim && (
            <Button disabled={isBusy} busy={running.has("claim")} onClick={claim}>
              Добавить в мои
            </Button>
          )}
          {found && (
            <Button
              type="submit"
              tone="accent"
              disabled={isBusy || (isOver && !isModerator)}
              busy={running.has("join")}
              busyLabel="Соединяемся…"
            >
              Войти
            </Button>
          )}
        </>
      }
    >
      <SentFields busy={running.has("join")}>
        <Field
          label="Ссылка на видеоконференцию"
          hint="Гостевая ссылка или ссылка модератора — их присылают в приглашении"
        >
          <div className="conference-link">
            <TextInput
              autoFocus
              placeholder={`${SITE_ADDRESS}/guest/… или …/moderator/…`}
              value={link}
              onChange={({ target }) => {
                // Must go up on each edit, or a check still under way would fill found with the
                // conference of the previous text.
                newestLink.current++;
                setLink(target.value);
                // The result, the claim and the error belonged to the old link. The name and
                // password fields keep what was typed.
                setFound(null);
                setIsClaimed(false);
                forgetError();
              }}
            />
            <Button
              type={found ? "button" : "submit"}
              tone={found ? "normal" : "accent"}
              busy={running.has("check")}
              busyLabel="Соединяемся…"
              onClick={found ? check : undefined}
            >
              Проверить ссылку
            </Button>
          </div>
        </Field>
        {found && (
          <>
            <FoundConference {...found} />
            <div className="conference-guest">
              <Field label="Ваше имя">
                <TextInput
                  {...field("name")}
                  autoFocus
                  placeholder="Как вас представят участникам"
                  maxLength={255}
                />
              </Field>
              {info?.requires_password && (
                <Field label="Пароль видеоконференции">
                  <TextInput
                    {...field("password")}
                    type="password"
                    autoComplete="off"
                    placeholder="Пароль из приглашения"
                  />
                </Field>
              )}
            </div>
          </>
        )}
      </SentFields>
      {isClaimed && (
        <DoneLine>Видеоконференция добавлена в ваши — она появится в списке после обновления.</DoneLine>
      )}
      {problem && <ErrorLine>{problem}</ErrorLine>}
      {room.notice}
    </ModalFrame>
  );
}
