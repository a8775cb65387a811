/*
 * Draws one group as a list row: a large button that opens it and tells its name, account and
 * state, and smaller commands beside it. It holds no state and calls no domain function; the
 * parent says what is active, busy or possible, and clicks go back through the callbacks. Whether
 * opening means showing chats or switching groups is settled in the onOpen it is given, while
 * isActive only changes what is shown.
 */
import type { GroupListEntry } from "../../domain/services/groups/GroupManager.ts";
import { Button } from "../kit/controls/Button.tsx";
import { HubIcon } from "../kit/HubIcon.tsx";
import { Icon } from "../kit/Icon.tsx";
import { Tip } from "../kit/Tip.tsx";
import { STAR } from "./hubShapes.ts";
import "./GroupRow.css";

type Props = {
  group: GroupListEntry;
  isActive: boolean;
  /**
   * While true, signing in again and forgetting are disabled, and a click on the row does nothing.
   */
  isBusy: boolean;
  /** How many of the group's documents are on this computer. */
  documentCount?: number;
  /** Without it the row only tells about the group. */
  onOpen?: () => void;
  /**
   * Only asks for the sign-in form; the row itself changes nothing.
   */
  onRelogin: () => void;
  /**
   * Starts the question whether to forget, not the removal: GroupList confirms first.
   */
  onForget: () => void;
};

/**
 * A count that is not known yet becomes 0, and 0 draws no line, so the row never claims that a
 * group has no documents. An empty display name gives way to the short name.
 */
export function GroupRow({ group, isActive, isBusy, documentCount = 0, onOpen, onRelogin, onForget }: Props) {
  return (
    <li className={isActive ? "group-row active" : "group-row"} aria-busy={isBusy}>
      {/* The button covers the whole row; the other buttons lie above it, so that none contains another. */}
      <button
        type="button"
        className="group-row-open"
        title={
          onOpen && (isActive ? "Открыть диалоги группы" : "Сделать группу активной и открыть её диалоги")
        }
        disabled={!onOpen}
        onClick={() => {
          // The button is disabled only for want of onOpen, so a busy row still receives clicks.
          // Dropping them here keeps a second click from starting the same switch again.
          if (!isBusy) onOpen?.();
        }}
      >
        <span className="group-row-icon">
          {isActive ? <HubIcon d={STAR} size={22} filled /> : <Icon name="users" size={22} />}
        </span>
        <span className="group-row-text">
          <span className="group-row-name">
            <b className="ellipsis">{group.display_name || group.short_name}</b>
            {isActive && <span className="group-row-mark">● активная</span>}
          </span>
          <span className="note ellipsis">
            {group.short_name}
            {group.email && ` · ${group.email}`}
          </span>
          {documentCount > 0 && <span className="note tabular">Документы: {documentCount}</span>}
          {!group.has_password && (
            <span className="group-row-warning">⚠ смените вход — пароль не сохранён</span>
          )}
        </span>
      </button>
      <div className="group-row-actions">
        <Tip
          above
          text="Войти в группу заново: введите email и пароль — тот же аккаунт с новым паролем или другой аккаунт этой группы. Ваши документы, чаты и настройки на этом компьютере останутся; другой аккаунт начнёт без них. Нужно после смены пароля на сайте или когда автоматический вход перестал срабатывать."
        >
          <Button tone="ghost" small disabled={isBusy} onClick={onRelogin}>
            Сменить вход
          </Button>
        </Tip>
        <Tip
          above
          text="Убрать группу с этого компьютера: локальные чаты, документы и настройки группы удалятся, сохранённые email и пароль забудутся. Группа на сервере остаётся — её можно подключить снова в любой момент."
        >
          <Button tone="ghost" small disabled={isBusy} onClick={onForget}>
            Забыть группу
          </Button>
        </Tip>
        <Button
          tone="ghost-danger"
          small
          disabled
          title="Удалить группу на сервере для всех участников — появится после обновления сервиса"
        >
          Удалить на сервере
        </Button>
      </div>
    </li>
  );
}
