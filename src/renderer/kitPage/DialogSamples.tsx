/*
 * Shows the dialogs and menus of the kit, opened one at a time from a row of buttons. A single
 * string in Dialogs names what is open: the buttons set it, the conditional blocks below compare
 * against it, and a shared close callback resets it to null. The menu button and the right-click
 * sample stand apart from that string and get their behaviour from MenuButton and useOpenInNewTab.
 */
import { useCallback, useState } from "react";
import { AlreadyOpenModal } from "../kit/AlreadyOpenModal.tsx";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { ContextMenu } from "../kit/ContextMenu.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { Field, TextInput } from "../kit/controls/Field.tsx";
import { GroupExplainer } from "../kit/GroupExplainer.tsx";
import { MenuButton } from "../kit/MenuButton.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { PasswordField } from "../kit/PasswordField.tsx";
import { useModalDrag } from "../kit/useModalDrag.ts";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { LongForm } from "./FormSamples.tsx";
import { Sample } from "./Sample.tsx";

export function Dialogs() {
  // The address supplies the first value, so a page loaded with open=busy starts with the
  // confirmation already at work. Without the parameter the value is null and nothing is open; a
  // name that no block below knows has the same effect. Later renders ignore the address, and the
  // buttons do not write to it.
  const [open, setOpen] = useState(new URLSearchParams(location.search).get("open"));
  // The empty dependency list is correct because React keeps setOpen the same between renders.
  // That gives the dialogs a callback with a stable identity. Confirming and cancelling both end
  // here, as the samples have nothing to carry out.
  const close = useCallback(() => setOpen(null), []);
  // The hook's result is used in two places: attach returns props that are spread onto the
  // right-click button, and menuNode has to be rendered as well, which happens just below the row.
  const { attach, menuNode } = useOpenInNewTab();
  // Since open holds one string, at most one block matches. The names "confirm" and "busy" share
  // one ConfirmDialog and differ in its busy flag. The context menu gets fixed coordinates here,
  // not those of the pointer.
  return (
    <Sample title="Окна и меню">
      <div className="kit-row">
        <Button onClick={() => setOpen("form")}>Форма</Button>
        <Button onClick={() => setOpen("long")}>Много полей</Button>
        <Button onClick={() => setOpen("confirm")}>Вопрос</Button>
        <Button onClick={() => setOpen("busy")}>Вопрос за работой</Button>
        <Button onClick={() => setOpen("already-open")}>Уже открыто</Button>
        <Button onClick={() => setOpen("explainer")}>Длинный текст</Button>
        <Button onClick={() => setOpen("whole")}>Во всё окно</Button>
        <Button onClick={() => setOpen("menu")}>Меню</Button>
        <MenuButton
          icon="moreVertical"
          label="Ещё действия"
          items={[{ label: "Импорт", icon: "download", title: "Из готового файла" }]}
        />
        <Button
          {...attach(
            () => {},
            () => {},
          )}
        >
          Правая кнопка
        </Button>
      </div>
      {menuNode}
      {open === "form" && <MovableForm onClose={close} />}
      {open === "long" && <LongForm onClose={close} />}
      {(open === "confirm" || open === "busy") && (
        <ConfirmDialog
          title="Удалить копию?"
          text="Копия от 24.12.2026, 16:05 будет удалена безвозвратно."
          busy={open === "busy"}
          busyLabel="Удаляем…"
          onConfirm={close}
          onCancel={close}
        />
      )}
      {open === "already-open" && (
        <AlreadyOpenModal
          title="Открыто в отдельном окне"
          text="Эта страница уже открыта в отдельном окне приложения («Договор поставки № 15»). Перейдите к нему — или откройте страницу здесь."
          secondaryLabel="Открыть здесь"
          onSecondary={close}
          onAction={close}
          onClose={close}
        />
      )}
      {open === "explainer" && (
        <ModalFrame
          title="Что такое группа?"
          width={560}
          onClose={close}
          actions={
            <Button tone="accent" onClick={close}>
              Понятно
            </Button>
          }
        >
          <GroupExplainer
            productName={<span className="lockup">Korvan</span>}
            help="Нет логина? Попросите у того, кто создал вашу группу."
          />
        </ModalFrame>
      )}
      {open === "whole" && (
        <ModalFrame title="Стр. 1 из 8" whole onClose={close}>
          <p>Здесь стоит страница, насколько хватает окна.</p>
        </ModalFrame>
      )}
      {open === "menu" && (
        <ContextMenu
          x={420}
          y={260}
          items={[
            { label: "Открыть в отдельном окне", icon: "externalLink" },
            { label: "Закрыть вкладку" },
            { label: "Закрыть вкладки справа", disabled: true },
            { label: "Удалить", icon: "trash2", danger: true },
          ]}
          onClose={close}
        />
      )}
    </Sample>
  );
}

/**
 * A component of its own, so the drag hook runs just while the form is open and starts afresh at
 * the next opening. Submitting and cancelling both call onClose, and the typed values are not
 * read. The error line is constant, so the form shows its failed look from the start.
 */
function MovableForm({ onClose }: { onClose: () => void }) {
  const drag = useModalDrag();
  return (
    <ModalFrame
      title="Сменить вход"
      drag={drag}
      onClose={onClose}
      onSubmit={onClose}
      actions={
        <>
          <Button onClick={onClose}>Отмена</Button>
          <Button tone="accent" type="submit">
            Сохранить и подключиться
          </Button>
        </>
      }
    >
      <p>Группа «Отдел продаж». Введите актуальные email и пароль — они сохранятся.</p>
      <Field label="Email">
        <TextInput type="email" autoFocus defaultValue="anna@example.org" />
      </Field>
      <Field label="Пароль">
        <PasswordField />
      </Field>
      <ErrorLine>Неверный email или пароль</ErrorLine>
    </ModalFrame>
  );
}
