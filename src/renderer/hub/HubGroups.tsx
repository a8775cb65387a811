import { type MouseEvent, useCallback, useRef, useState } from "react";
import type { GroupListEntry } from "../../domain/services/GroupManager.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { UpdateBanner } from "../screens.tsx";
import { CompatBanner } from "../settings/CompatBanner.tsx";
import { ConnectGroupForm } from "../signIn/ConnectGroupForm.tsx";
import { RegisterGroupForm } from "../signIn/RegisterGroupForm.tsx";
import { ReloginModal } from "../signIn/ReloginModal.tsx";
import { GroupInfoModal } from "./GroupInfoModal.tsx";
import { GroupRow } from "./GroupRow.tsx";
import "./HubGroups.css";

export type HubGroupsProps = {
  groups: GroupListEntry[];
  /** The window's group. */
  active: string | null;
  /** Why the user is not signed in. */
  banner?: string | null;
  onOpenChat: () => void;
  /** A group was connected, connected anew or forgotten. */
  onRefresh: () => void;
  /** Another group was made active. A window that belongs to one group has no such action: its hub switches none. */
  onSwitch?: () => void;
};

type FormName = "connect" | "create";

/** The groups on this computer. */
export function HubGroups({ groups, active, banner, onOpenChat, onRefresh, onSwitch }: HubGroupsProps) {
  const [openForm, setOpenForm] = useState<FormName | null>(null);
  const formOpener = useRef<HTMLElement>(null);
  const [reloginGroup, setReloginGroup] = useState<GroupListEntry | null>(null);
  const [forgetting, setForgetting] = useState<string | null>(null);
  const [isInfoOpen, setIsInfoOpen] = useState(false);
  const [busyGroup, setBusyGroup] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const documentCounts = useDocumentCounts(groups);

  async function changeGroups(command: "switchGroup" | "removeGroup", shortName: string, onDone: () => void) {
    setError(null);
    setBusyGroup(shortName);
    try {
      await callDomain(command, shortName);
      onDone();
    } catch (error) {
      setError(errorMessage(error));
    }
    setBusyGroup((busy) => (busy === shortName ? null : busy));
  }

  function rowAction(shortName: string) {
    if (shortName === active) return onOpenChat;
    return onSwitch && (() => changeGroups("switchGroup", shortName, onSwitch));
  }

  function showForm(form: FormName, { currentTarget }: MouseEvent<HTMLElement>) {
    formOpener.current = currentTarget;
    setOpenForm(form);
  }

  const formActions = (form: FormName) => ({
    onCancel: () => {
      setOpenForm(null);
      formOpener.current?.focus();
    },
    onDone: () => {
      // A form that was left while it ran must not take the one now open with it.
      setOpenForm((open) => (open === form ? null : open));
      onRefresh();
    },
  });

  return (
    <div className="hub-main">
      <div className="hub-column">
        <header className="hub-head">
          <h1>Ваши группы</h1>
          <IconButton icon="info" size={16} label="Что такое группа?" onClick={() => setIsInfoOpen(true)} />
          <div className="hub-head-actions">
            <Button icon="plus" onClick={(event) => showForm("create", event)}>
              Создать новую группу
            </Button>
            <Button
              tone={openForm ? "normal" : "accent"}
              icon="plus"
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
            <ul className="hub-groups">
              {groups.map((group) => (
                <GroupRow
                  key={group.short_name}
                  group={group}
                  isActive={group.short_name === active}
                  isBusy={group.short_name === busyGroup}
                  documentCount={documentCounts[group.short_name]}
                  onOpen={rowAction(group.short_name)}
                  onRelogin={() => setReloginGroup(group)}
                  onForget={() => setForgetting(group.short_name)}
                />
              ))}
            </ul>
            <p className="note">
              Сканер документов — в мобильном приложении; на компьютере файлы загружаются в разделе
              «Документы».
            </p>
          </>
        )}
      </div>
      {reloginGroup && (
        <ReloginModal
          group={reloginGroup}
          onDone={() => {
            setReloginGroup(null);
            onRefresh();
          }}
          onCancel={() => setReloginGroup(null)}
        />
      )}
      {forgetting && (
        <ConfirmDialog
          title="Забыть группу на этом компьютере?"
          text={`С этого компьютера пропадут чаты, документы и настройки группы «${forgetting}». Группа останется на сервере — её можно будет подключить снова.`}
          confirmLabel="Забыть"
          tone="accent"
          onConfirm={() => {
            setForgetting(null);
            changeGroups("removeGroup", forgetting, onRefresh);
          }}
          onCancel={() => setForgetting(null)}
        />
      )}
      {isInfoOpen && <GroupInfoModal onClose={() => setIsInfoOpen(false)} />}
    </div>
  );
}

/** By short name. They come from this computer, so nobody waits for the network. */
function useDocumentCounts(groups: GroupListEntry[]): Record<string, number> {
  const names = groups.map(({ short_name }) => short_name).join(" ");
  const readCounts = useCallback(async () => {
    if (!names) return {};
    const { counts } = await callDomain("docs.countsByGroup", { groups: names.split(" ") });
    return counts ?? {};
  }, [names]);
  return useLiveData(readCounts).data ?? {};
}
