/*
 * Shows a sign-in link for one user and lets the viewer change its kind, copy it, revoke it, or
 * try again to revoke earlier ones. The hook asks for a one-time link on mount, and choosing the
 * permanent or one-time kind asks for the next at once. The dated kind waits until a day is chosen
 * and has rested for a moment. While a link is due or being made, closing and the buttons are
 * locked, but the date field stays open.
 */
import { useEffect, useEffectEvent, useState } from "react";
import type { LoginLinkKind, UserResponse } from "../../domain/services/client/users.ts";
import { dayOf } from "../../domain/utils/readDate.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Chip, ChipChoice } from "../kit/controls/Chip.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { DateField } from "../kit/DateField.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { formatRuDate } from "../lib/format.ts";
import { useLoginLink } from "./useLoginLink.ts";
import "./LoginLinkModal.css";

type Props = { user: UserResponse; onClose: () => void };

const KINDS: { kind: LoginLinkKind; label: string }[] = [
  { kind: "one_time", label: "Одноразовая" },
  { kind: "permanent", label: "Постоянная" },
  { kind: "up_to", label: "До даты" },
];

/**
 * Milliseconds for which a day must stay unchanged before a link is made for it.
 */
const REST_MS = 700;

export function LoginLinkModal({ user, onClose }: Props) {
  // Has to agree with the kind that useLoginLink makes on mount, or the selected chip would not
  // describe the first link.
  const [chosenKind, setChosenKind] = useState<LoginLinkKind>("one_time");
  // A day as YYYY-MM-DD, or empty while none is given.
  const [lastDay, setLastDay] = useState("");
  /** For which a link was asked for. */
  const [askedDay, setAskedDay] = useState("");
  const links = useLoginLink(user);
  const { link, isRevoked, replacedCount, error } = links;

  // A day is due while no link was asked for it: with 2030-05-10 chosen and nothing asked yet this
  // is true, and once asked the two are equal. An empty field is not due.
  const isDue = lastDay !== "" && lastDay !== askedDay;
  // The rest before the request counts as busy too, so the dialog can't be closed between the
  // choice of a day and the call for its link.
  const isBusy = links.isBusy || isDue;
  // Each arrow in the calendar leads to another day. What is chosen while a link is made makes the next.
  const isSettled = useSettled(lastDay, REST_MS) === lastDay;
  // As an effect event it sees the latest day and the latest `links.make`, whose identity changes
  // with each render, without either of them setting off the effect below.
  const makeUntilLastDay = useEffectEvent(() => {
    // Noted before the call, so the day stops being due at once and a failed request is not
    // repeated in a loop.
    setAskedDay(lastDay);
    // A date and time without a zone is read as local time, so the link lasts to the end of that
    // day for whoever makes it: 2030-05-10 at UTC+3 is sent as 2030-05-10T20:59:59.000Z.
    links.make("up_to", new Date(`${lastDay}T23:59:59`).toISOString());
  });
  // A day chosen during a running request is not lost: it stays due, and the effect runs again
  // when `links.isBusy` falls.
  useEffect(() => {
    if (isDue && isSettled && !links.isBusy) makeUntilLastDay();
  }, [isDue, isSettled, links.isBusy]);

  function chooseKind(kind: LoginLinkKind) {
    // Each new link revokes those before it, so a click on the selected chip must not make one.
    if (kind === chosenKind) return;
    setChosenKind(kind);
    // A day left from before would seem to limit the link on view.
    setLastDay("");
    // Forgotten as well, so that the same day counts as due again after a return to the dated
    // kind.
    setAskedDay("");
    // The dated kind has no end to send yet; the effect above asks for its link once a day is
    // there.
    if (kind !== "up_to") links.make(kind);
  }

  return (
    <ModalFrame
      title="Ссылка для входа"
      layer="upper"
      width={480}
      closeOnEscape={false}
      // Not `busy`: another day may still be chosen.
      onClose={() => isBusy || onClose()}
      actions={
        <>
          {link && (isBusy || !isRevoked) && (
            <Button tone="ghost-danger" disabled={isBusy} onClick={links.revoke}>
              Аннулировать
            </Button>
          )}
          <Button disabled={isBusy} onClick={onClose}>
            Закрыть
          </Button>
        </>
      }
    >
      <p>Для «{user.name || user.email}» — вход в группу без пароля. Откроется в веб-версии.</p>
      <ChipChoice label="Вид ссылки">
        {KINDS.map(({ kind, label }) => (
          <Chip key={kind} selected={kind === chosenKind} disabled={isBusy} onClick={() => chooseKind(kind)}>
            {label}
          </Chip>
        ))}
      </ChipChoice>
      {chosenKind === "up_to" && (
        <DateField label="Действует до" min={dayOf(new Date())} value={lastDay} onChange={setLastDay} />
      )}
      {isBusy && !link && <p className="link-to-come note">Создаём ссылку…</p>}
      {link?.url && (
        <Field
          // It stays until a day is given, and also when the next one could not be made.
          label={isBusy || link.kind === chosenKind ? "URL для входа" : "Прежний URL для входа"}
          hint={link.expires_at && `Истекает: ${formatRuDate(link.expires_at)}`}
        >
          <div className="link-url">
            <TextInput readOnly value={link.url} onFocus={(event) => event.target.select()} />
            <Button
              longestLabel="Скопировано"
              icon={links.isCopied ? "check" : "copy"}
              disabled={isBusy}
              onClick={() => links.copy(link.url ?? "")}
            >
              {links.isCopied ? "Скопировано" : "Копировать"}
            </Button>
          </div>
        </Field>
      )}
      {isRevoked && !isBusy && <p role="status">Ссылка аннулирована</p>}
      {replacedCount > 0 && (
        <Notice
          tone="warning"
          action={
            <Button small disabled={isBusy} onClick={links.revokeReplaced}>
              Повторить
            </Button>
          }
        >
          {replacedCount === 1
            ? "Прежнюю ссылку не удалось аннулировать: по ней ещё можно войти."
            : `Прежние ссылки (${replacedCount}) не удалось аннулировать: по ним ещё можно войти.`}
        </Notice>
      )}
      {error && <ErrorLine>{error}</ErrorLine>}
    </ModalFrame>
  );
}
