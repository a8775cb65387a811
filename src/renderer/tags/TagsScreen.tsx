/*
 * Lists the tags of the group with search, synchronisation, creation, editing and deletion. Rows
 * come from a local read that runs again for each settled search, while a separate server request
 * works beside it. Synchronising, deleting and saving each end in a reload of that local read. One
 * state value decides whether the edit form is open and for which tag.
 */
import { useCallback, useState } from "react";
import type { TagRow } from "../../domain/repositories/TagRepository.ts";
import { Button } from "../kit/controls/Button.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { useNewestError } from "../kit/hooks/useNewestError.ts";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { ListTools } from "../kit/ListTools.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { NothingStored } from "../kit/NothingStored.tsx";
import { RefreshLine } from "../kit/RefreshLine.tsx";
import { EntriesToCome, EntryRows } from "../kit/rows/EntryRows.tsx";
import { NothingFound } from "../kit/rows/NothingFound.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { type ServerRequest, useServerRefresh } from "../kit/useServerRefresh.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { humanizeSyncError } from "../lib/humanizeSyncError.ts";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionNavBar, type SectionWays } from "../nav/SectionNavBar.tsx";
import { TagEditModal } from "./TagEditModal.tsx";

type Props = SectionWays & { activeGroup: string | null; onBack: () => void };

/**
 * Kept outside the component, so its identity is the same on each render.
 */
const askServer = ({ userRefresh, ifOld }: ServerRequest) =>
  callDomain("tags.list", { refresh: true, userRefresh, ifOld });

/** The tags of the group, from this computer; the server's are brought in the background. */
export function TagsScreen({ activeGroup, onBack, ...ways }: Props) {
  const [typed, setTyped] = useState("");
  // The read follows the settled text, while the field shows what is typed at once.
  const search = useSettled(typed.trim());
  const readTags = useCallback(() => callDomain("tags.list", search ? { search } : {}), [search]);
  const tags = useLiveData(readTags, "tags-updated");
  // Carries the search text only when the local read came back empty for it. While data is still
  // undefined, or with no search, the value is falsy.
  const server = useServerRefresh(askServer, "tags-updated", {
    searchedInVain: tags.data?.length === 0 && search,
  });
  // Null means no form; an object whose tag is null means the form for a new tag.
  const [edited, setEdited] = useState<{ tag: TagRow | null } | null>(null);

  const sync = useSubmit(async () => {
    const result = await callDomain("tags.sync");
    // The list is read again before the result is judged, so it is up to date even when an error
    // is thrown below.
    await tags.reload();
    if ("skipped" in result && result.skipped === "no-credentials") {
      throw new Error("Настройте Korvan, чтобы синхронизироваться.");
    }
    // A skip for another reason than missing credentials counts as success. Otherwise the run must
    // be ok and must have included the tags: an ok run whose ran lacks "tags" still ends in the
    // error below.
    const isBrought = "skipped" in result || (result.ok && result.ran.includes("tags"));
    if (!isBrought) throw new Error(humanizeSyncError(result.error) || "Ошибка синхронизации");
  });
  const deletion = useQuestion();
  const askToDelete = ({ id, name }: TagRow) =>
    deletion.ask({
      title: "Удалить тег?",
      text: `«${name}» будет удалён.`,
      // Reloading after the deletion is awaited too, so the action finishes once the list has been
      // read again.
      act: async () => {
        await callDomain("tags.delete", { id });
        await tags.reload();
      },
    });

  const error = useNewestError([sync.error, deletion.error], tags.data);
  // Uses the typed text, not the settled one, so the list stops counting as empty as soon as the
  // user types. Undefined data is not empty either.
  const isEmpty = !typed.trim() && tags.data?.length === 0;
  return (
    <div className="screen listing">
      <ScreenHeader title="Теги" backLabel="Назад" onBack={onBack}>
        <SectionNavBar {...ways} addressGroup={activeGroup} addressSection="tags" />
      </ScreenHeader>
      <ListTools error={error} state={<RefreshLine {...server} isEmpty={isEmpty} />}>
        <SearchField ofList placeholder="Поиск по названию..." value={typed} onChange={setTyped} />
        <Button icon="refreshCw" busy={sync.isBusy} busyLabel="Синхронизация…" onClick={sync.submit}>
          Синхронизировать с Korvan
        </Button>
        <Button tone="accent" icon="plus" onClick={() => setEdited({ tag: null })}>
          Новый тег
        </Button>
      </ListTools>
      <LoadState
        {...tags}
        loading={<EntriesToCome />}
        empty={
          typed.trim() ? (
            <NothingFound search={typed.trim()} />
          ) : (
            <NothingStored server={server} loading={<EntriesToCome />}>
              <EmptyState icon="tag">
                <b>Нет тегов</b>
                <br />
                Нажмите «+ Новый тег» или синхронизируйтесь с Korvan
              </EmptyState>
            </NothingStored>
          )
        }
      >
        {(rows) => (
          <EntryRows
            label="Теги"
            rows={rows}
            query={search}
            describe={({ name, description }) => ({ name, about: description })}
            waiting={{ push: "Ожидает отправки на сервер", delete: "Ожидает удаления на сервере" }}
            deleteLabel={(name) => `Удалить тег ${name}`}
            onOpen={(tag) => setEdited({ tag })}
            onDelete={askToDelete}
          />
        )}
      </LoadState>
      {deletion.question}
      {edited && (
        <TagEditModal
          tag={edited.tag}
          onClose={() => setEdited(null)}
          onSaved={() => {
            // The form closes at once; neither the local reload nor the server request is waited
            // for.
            setEdited(null);
            tags.reload();
            server.refresh();
          }}
        />
      )}
    </div>
  );
}
