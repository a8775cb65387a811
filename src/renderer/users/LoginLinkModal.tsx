import { useState } from "react";
import type { LoginLinkKind, UserResponse } from "../../domain/services/client/users.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Chip } from "../kit/controls/Chip.tsx";
import { DateInput } from "../kit/controls/DateInput.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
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

export function LoginLinkModal({ user, onClose }: Props) {
  const [chosenKind, setChosenKind] = useState<LoginLinkKind>("one_time");
  const [lastDay, setLastDay] = useState("");
  const links = useLoginLink(user);
  const { link, isRevoked, replacedCount, isBusy, error } = links;

  function chooseKind(kind: LoginLinkKind) {
    if (kind === chosenKind) return;
    setChosenKind(kind);
    // A day left from before would seem to limit the link on view.
    setLastDay("");
    if (kind !== "up_to") links.make(kind);
  }

  const today = new Date().toISOString().slice(0, 10);
  function chooseLastDay(day: string) {
    setLastDay(day);
    // While a year is typed, its first digits already make a date, of the past.
    if (day >= today) links.make("up_to", new Date(`${day}T23:59:59`).toISOString());
  }

  return (
    <ModalFrame
      title="Ссылка для входа"
      layer="upper"
      width={480}
      closeOnEscape={false}
      busy={isBusy}
      onClose={onClose}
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
      <fieldset className="row" aria-label="Вид ссылки">
        {KINDS.map(({ kind, label }) => (
          <Chip key={kind} selected={kind === chosenKind} disabled={isBusy} onClick={() => chooseKind(kind)}>
            {label}
          </Chip>
        ))}
      </fieldset>
      {chosenKind === "up_to" && (
        <Field label="Действует до">
          <DateInput type="date" min={today} value={lastDay} disabled={isBusy} onChange={chooseLastDay} />
        </Field>
      )}
      {isBusy && !link && <p className="link-to-come note">Создаём ссылку…</p>}
      {link?.url && (
        <Field label="URL для входа" hint={link.expires_at && `Истекает: ${formatRuDate(link.expires_at)}`}>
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
