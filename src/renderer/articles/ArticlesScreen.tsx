/*
 * Lists articles from the local store, with search, deletion and a form for editing. Typed text
 * becomes a settled search, which gives a new read function and so another reading. Separately,
 * useServerRefresh asks the server for its articles; both hooks are given the same
 * "articles-updated" name. The edit form and the deletion question lie over the list, and after
 * either has done its work the list is read again.
 */
import { useCallback, useState } from "react";
import type { ArticleRow } from "../../domain/repositories/ArticleRepository.ts";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { ListTools } from "../kit/ListTools.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { NothingStored } from "../kit/NothingStored.tsx";
import { RefreshLine } from "../kit/RefreshLine.tsx";
import { EntriesToCome, EntryRows } from "../kit/rows/EntryRows.tsx";
import { NothingFound } from "../kit/rows/NothingFound.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { type ServerRequest, useServerRefresh } from "../kit/useServerRefresh.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionNavBar, type SectionWays } from "../nav/SectionNavBar.tsx";
import { ArticleEditModal } from "./ArticleEditModal.tsx";
import { ArticleStatusBadgeLabels } from "./articleOptions.ts";

type Props = SectionWays & { activeGroup: string | null; onBack: () => void };

/**
 * Defined outside the component, so that its identity stays the same from one render to the next.
 */
const askServer = ({ userRefresh, ifOld }: ServerRequest) =>
  callDomain("articles.list", { refresh: true, userRefresh, ifOld });

/** The articles of the group, from this computer; the server's are brought in the background. */
export function ArticlesScreen({ activeGroup, onBack, ...ways }: Props) {
  const [typed, setTyped] = useState("");
  // Reading goes by the trimmed text while the field keeps what was typed, so spaces alone count
  // as no search.
  const search = useSettled(typed.trim());
  // Memoized by search, so a render for another reason doesn't hand useLiveData a new function.
  // Without a search the argument is left out rather than sent empty.
  const readArticles = useCallback(() => callDomain("articles.list", search ? { search } : {}), [search]);
  const articles = useLiveData(readArticles, "articles-updated");
  // Truthy once a search has been read and found nothing: with no rows and "abc" it is "abc".
  // While data is still undefined it is false, so a search that is still loading doesn't count as
  // one in vain.
  const server = useServerRefresh(askServer, "articles-updated", {
    searchedInVain: articles.data?.length === 0 && search,
  });
  // Three states: null means no form, { article: null } a form for a new article, and { article }
  // with a row the form for that one.
  const [edited, setEdited] = useState<{ article: ArticleRow | null } | null>(null);

  const deletion = useQuestion();
  const askToDelete = ({ id, title }: ArticleRow) =>
    deletion.ask({
      title: "Удалить статью?",
      text: `Статья «${title}» будет удалена.`,
      // The list is read again after the deletion has gone through; if that fails, the reload is
      // skipped.
      act: async () => {
        await callDomain("articles.delete", { id });
        await articles.reload();
      },
    });

  // An empty result of a search doesn't count as an empty list, nor does data that hasn't arrived;
  // the refresh line below adds the latter case itself.
  const isEmpty = !search && articles.data?.length === 0;
  return (
    <div className="screen listing">
      <ScreenHeader title="Статьи" backLabel="Назад" onBack={onBack}>
        <SectionNavBar {...ways} addressGroup={activeGroup} addressSection="articles" />
      </ScreenHeader>
      <ListTools
        error={deletion.error}
        state={<RefreshLine {...server} isEmpty={isEmpty || !articles.data} />}
      >
        <SearchField ofList placeholder="Поиск по названию и описанию..." value={typed} onChange={setTyped} />
        <IconButton
          icon="refreshCw"
          label="Обновить список"
          title="Обновить список с сервера"
          onClick={() => server.refresh({ userRefresh: true })}
        />
        <Button tone="accent" icon="plus" onClick={() => setEdited({ article: null })}>
          Новая статья
        </Button>
      </ListTools>
      <LoadState
        {...articles}
        loading={<EntriesToCome />}
        empty={
          search ? (
            <NothingFound search={search} />
          ) : (
            <NothingStored server={server} loading={<EntriesToCome />}>
              <EmptyState icon="bookOpen">
                <b>Нет статей</b>
                <br />
                Нажмите «Новая статья» или дождитесь синхронизации с Korvan
              </EmptyState>
            </NothingStored>
          )
        }
      >
        {(rows) => (
          <EntryRows
            label="Статьи"
            rows={rows}
            query={search}
            describe={({ title, description, status }) => ({
              name: title,
              about: description,
              state: (
                <Badge tone={status === "draft" ? "muted" : "plain"}>
                  {ArticleStatusBadgeLabels[status] ?? status}
                </Badge>
              ),
            })}
            waiting={{ push: "Ожидает отправки", delete: "Ожидает удаления" }}
            deleteLabel={(title) => `Удалить статью ${title}`}
            onOpen={(article) => setEdited({ article })}
            onDelete={askToDelete}
          />
        )}
      </LoadState>
      {deletion.question}
      {edited && (
        <ArticleEditModal
          article={edited.article}
          onClose={() => setEdited(null)}
          onSaved={() => {
            // Closing unmounts the form, so the next opening starts from the row it is given. The
            // local list is then read for the saved article, and the server is asked without
            // userRefresh, since nobody pressed the refresh button.
            setEdited(null);
            articles.reload();
            server.refresh();
          }}
        />
      )}
    </div>
  );
}
