/*
 * Draws a row for each group on this computer and carries out what a row asks for: opening chats,
 * switching, signing in again, forgetting. Switching and removal share one function that marks the
 * row busy, calls the domain and passes a failure up to the parent. Forgetting first gathers what
 * would be lost, then waits for a confirmation, and only then removes anything. The groups
 * themselves belong to the parent, so a success ends in its onRefresh or onSwitch.
 */
import { useCallback, useState } from "react";
import type { GroupListEntry } from "../../domain/services/groups/GroupManager.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { findDraftGroups, removeGroupValues } from "../lib/groupValues.ts";
import { ReloginModal } from "../signIn/ReloginModal.tsx";
import { GroupRow } from "./GroupRow.tsx";
import "./GroupList.css";

export type GroupListProps = {
  groups: GroupListEntry[];
  /** The window's group. */
  active: string | null;
  onOpenChat: () => void;
  /** A group was connected, connected anew or forgotten. */
  onRefresh: () => void;
  /** Another group was made active. A window that belongs to one group has no such action: its hub switches none. */
  onSwitch?: () => void;
};

type Forgetting = { name: string; hasUnsentWork: boolean; leavesSignIn: boolean };

type Props = GroupListProps & {
  /** Gets why a switch or a forgetting failed, and null when the next one starts. */
  onError: (message: string | null) => void;
};

export function GroupList({ groups, active, onOpenChat, onRefresh, onSwitch, onError }: Props) {
  const [busyGroup, setBusyGroup] = useState<string | null>(null);
  const [reloginGroup, setReloginGroup] = useState<GroupListEntry | null>(null);
  // What was found out when forgetting was asked for; null while no confirmation is open.
  const [forgetting, setForgetting] = useState<Forgetting | null>(null);
  const documentCounts = useDocumentCounts(groups);

  // onDone runs only once the domain call has succeeded. It stands inside the try, so an error it
  // throws is reported through onError as well.
  async function change(command: "switchGroup" | "removeGroup", shortName: string, onDone: () => void) {
    onError(null);
    setBusyGroup(shortName);
    try {
      await callDomain(command, shortName);
      onDone();
    } catch (error) {
      onError(errorMessage(error));
    }
    // Another row may have started meanwhile: if A still runs when B is clicked, busyGroup is B,
    // and the end of A must not clear it.
    setBusyGroup((busy) => (busy === shortName ? null : busy));
  }

  // The dialog opens only when all answers are in. A check that fails counts as a yes, so the user
  // is warned once too often rather than not at all.
  async function askToForget(name: string) {
    // Where nobody can tell, there may be some.
    const hasUnsentRows = await callDomain("hasUnsentWork", name).catch(() => true);
    const hasUnsentWork = hasUnsentRows || findDraftGroups().includes(name);
    // Without a group nobody gets to the settings any more, where backups can be deleted.
    const leavesSignIn = groups.length === 1 && (await hasBackups().catch(() => true));
    setForgetting({ name, hasUnsentWork, leavesSignIn });
  }

  // Without onSwitch a group that is not active gets undefined, and GroupRow then disables its
  // opening button.
  function openAction(shortName: string) {
    if (shortName === active) return onOpenChat;
    return onSwitch && (() => change("switchGroup", shortName, onSwitch));
  }

  return (
    <>
      <ul className="group-list">
        {groups.map((group) => (
          <GroupRow
            key={group.short_name}
            group={group}
            isActive={group.short_name === active}
            isBusy={group.short_name === busyGroup}
            documentCount={documentCounts[group.short_name]}
            onOpen={openAction(group.short_name)}
            onRelogin={() => setReloginGroup(group)}
            onForget={() => askToForget(group.short_name)}
          />
        ))}
      </ul>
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
          text={describeForgetting(forgetting)}
          confirmLabel="Забыть"
          tone="accent"
          isFinal
          onConfirm={() => {
            setForgetting(null);
            // The group's values go only after the domain has removed it; if that fails, they
            // stay, as the group does.
            change("removeGroup", forgetting.name, () => {
              removeGroupValues(forgetting.name);
              onRefresh();
            });
          }}
          onCancel={() => setForgetting(null)}
        />
      )}
    </>
  );
}

const hasBackups = async () => (await callDomain("backups.list", {})).items.length > 0;

function describeForgetting({ name, hasUnsentWork, leavesSignIn }: Forgetting) {
  // Two sentences are fixed and two depend on the flags: a last group with backups but nothing
  // unsent gets three, joined by spaces.
  return [
    `С этого компьютера пропадут чаты, документы и настройки группы «${name}».`,
    "Группа останется на сервере — её можно будет подключить снова.",
    ...(hasUnsentWork ? ["Что ещё не отправлено, пропадёт."] : []),
    ...(leavesSignIn
      ? [
          "Если компьютер перейдёт к другому человеку, сначала удалите резервные копии в «Настройках»: в них остаётся ваш вход.",
        ]
      : []),
  ].join(" ");
}

/** By short name. They come from this computer, so nobody waits for the network. */
function useDocumentCounts(groups: GroupListEntry[]): Record<string, number> {
  // A string, since useCallback compares by identity and the mapped array is new on each render.
  // Equal names in equal order keep readCounts the same. Splitting it again relies on short names
  // without spaces.
  const names = groups.map(({ short_name }) => short_name).join(" ");
  const readCounts = useCallback(async () => {
    // An empty string would split into one empty name, not into none.
    if (!names) return {};
    const { counts } = await callDomain("docs.countsByGroup", { groups: names.split(" ") });
    return counts ?? {};
  }, [names]);
  // Until counts have arrived the record is empty, and the rows fall back to 0.
  return useLiveData(readCounts, "docs-updated").data ?? {};
}
