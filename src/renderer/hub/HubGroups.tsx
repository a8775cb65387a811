/*
 * Shows either the list of groups or one of two forms that add a group, below a header that stays
 * in place. A form and the list are never mounted together, so opening a form also takes away any
 * dialog the list had open. Cancelling brings the list back and returns the focus; finishing
 * brings it back and has the parent read the groups anew. Errors from the list are kept here and
 * shown above it.
 */
import { type MouseEvent, useRef, useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { CompatBanner } from "../settings/CompatBanner.tsx";
import { ConnectGroupForm } from "../signIn/ConnectGroupForm.tsx";
import { RegisterGroupForm } from "../signIn/RegisterGroupForm.tsx";
import { UpdateBanner } from "../updates/UpdateBanner.tsx";
import { GroupInfoModal } from "./GroupInfoModal.tsx";
import { GroupList, type GroupListProps } from "./GroupList.tsx";
import "./HubGroups.css";

export type HubGroupsProps = GroupListProps & {
  /** Why the user is not signed in. */
  banner?: string | null;
};

type FormName = "connect" | "create";

/** The groups on this computer, and the forms that bring another. */
export function HubGroups({ banner, ...list }: HubGroupsProps) {
  const [openForm, setOpenForm] = useState<FormName | null>(null);
  // The header button that opened the form last, so that the focus can return to it.
  const formOpener = useRef<HTMLElement>(null);
  const [isInfoOpen, setIsInfoOpen] = useState(false);
  // Set by GroupList through onError. As it lives here, the message outlasts the list when a form
  // takes its place.
  const [error, setError] = useState<string | null>(null);

  const own = list.groups.find(({ short_name }) => short_name === list.active);
  // Falls back to the short name when the active group has no display name or is not in the list.
  const ownName = own?.display_name || list.active;

  function showForm(form: FormName, { currentTarget }: MouseEvent<HTMLElement>) {
    // currentTarget is the button itself, even when the click hit the icon inside it.
    formOpener.current = currentTarget;
    setOpenForm(form);
  }

  // Each form gets callbacks that remember which form they belong to; onDone needs that to tell
  // its own form from the one open now.
  const formActions = (form: FormName) => ({
    onCancel: () => {
      setOpenForm(null);
      // The opener sits in the header, which is still mounted, so it can take the focus at once.
      formOpener.current?.focus();
    },
    onDone: () => {
      // A form that was left while it ran must not take the one now open with it.
      setOpenForm((open) => (open === form ? null : open));
      // Runs even if the form was left before it finished, since the group it brought must still
      // show up in the list.
      list.onRefresh();
    },
  });

  return (
    <div className="hub-main">
      <div className="hub-column">
        <header className="hub-head">
          <h1>Ваши группы</h1>
          <IconButton icon="info" size={16} label="Что такое группа?" onClick={() => setIsInfoOpen(true)} />
          <div className="hub-head-actions">
            <Button
              icon="plus"
              aria-expanded={openForm === "create"}
              onClick={(event) => showForm("create", event)}
            >
              Создать новую группу
            </Button>
            <Button
              tone={openForm ? "normal" : "accent"}
              icon="plus"
              aria-expanded={openForm === "connect"}
              onClick={(event) => showForm("connect", event)}
            >
              Подключить группу
            </Button>
          </div>
        </header>
        {banner && <Notice tone="warning">{banner}</Notice>}
        <CompatBanner />
        {error && <ErrorLine>{error}</ErrorLine>}
        <UpdateBanner />
        {openForm === "connect" && <ConnectGroupForm {...formActions("connect")} />}
        {openForm === "create" && <RegisterGroupForm compact {...formActions("create")} />}
        {!openForm && (
          <>
            <GroupList {...list} onError={setError} />
            {!list.onSwitch && list.groups.length > 1 && (
              <p className="note">
                Это окно закреплено за группой «{ownName}». Другие группы открываются в главном окне.
              </p>
            )}
            <p className="note">
              Сканер документов — в мобильном приложении; на компьютере файлы загружаются в разделе
              «Документы».
            </p>
          </>
        )}
      </div>
      {isInfoOpen && <GroupInfoModal onClose={() => setIsInfoOpen(false)} />}
    </div>
  );
}
