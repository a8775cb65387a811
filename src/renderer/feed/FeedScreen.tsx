/*
 * Shows the feed of one group as a list that can be filtered and searched, and leads from each
 * entry to its document or section. useFeed holds the entries and loads further pages, either when
 * the last row comes into view or by the button at the foot. The kind of an entry, looked up by
 * feedItemKind, decides its icon, its label and where a click leads. Without entries the list
 * gives way to placeholders or to NothingNew.
 */
import { useState } from "react";
import type { FeedItem } from "../../domain/services/client/documents.ts";
import { Button } from "../kit/controls/Button.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { Icon } from "../kit/Icon.tsx";
import { ListTools } from "../kit/ListTools.tsx";
import { EntriesToCome } from "../kit/rows/EntryRows.tsx";
import { Rows } from "../kit/rows/Rows.tsx";
import { Said } from "../kit/Said.tsx";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import { formatUtc3DateTime } from "../lib/format.ts";
import type { OpenDocumentRef } from "../nav/OpenDocumentRef.ts";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionNavBar } from "../nav/SectionNavBar.tsx";
import { FeedFilters, feedItemKind } from "./feedKinds.ts";
import { feedItemKey, useFeed } from "./useFeed.ts";
import "./FeedScreen.css";

type Props = {
  group: { short_name: string } | null;
  onBack: () => void;
  onHome: () => void;
  onOpenChat: () => void;
  onOpenDocuments: () => void;
  onOpenArticles: () => void;
  onOpenConferences: () => void;
  openViewTab: OpenViewTab;
  onOpenDocumentRef: OpenDocumentRef;
};

/** What is new in the group, straight from its server. */
export function FeedScreen(props: Props) {
  // The feed of another group begins anew.
  return <Feed key={props.group?.short_name} {...props} />;
}

/**
 * What isn't named here gathers in openers: the three callbacks that open a whole section.
 */
function Feed({ group, onBack, onHome, onOpenChat, openViewTab, onOpenDocumentRef, ...openers }: Props) {
  const [typed, setTyped] = useState("");
  // The field shows what is typed at once, while useFeed gets it trimmed and through useSettled,
  // so that it needn't follow every key. Spaces alone are no search.
  const { feed, filter, running, error, hasMore, refresh, loadMore, changeFilter } = useFeed(
    group?.short_name,
    useSettled(typed.trim()),
  );
  const { attach, menuNode } = useOpenInNewTab();
  const { onOpenDocuments } = openers;
  // The keys are the views named in feedKinds.ts. A view added there needs its callback here, or
  // the lookup in waysTo finds none.
  const openSection = {
    documents: onOpenDocuments,
    articles: openers.onOpenArticles,
    conferences: openers.onOpenConferences,
  };

  // Gives a row its plain opening and the one with options for a new tab. Only documents open by
  // their id; articles and conferences lead to their section as a whole.
  function waysTo(item: FeedItem) {
    const { view } = feedItemKind(item);
    const { id, title } = item;
    // This asks for the raw type and not for the view. An entry of an unknown kind has the view
    // "documents" too, but its id need not be that of a document, so it opens just the section.
    return item.content_type === "document"
      ? attach(
          () => onOpenDocumentRef(id, { title }),
          (options) => onOpenDocumentRef(id, { title, ...options }),
        )
      : attach(openSection[view], (options) => openViewTab({ name: view }, options));
  }

  // Taken from the field and not from the settled text, so the button for older entries goes with
  // the first letter.
  const isSearching = typed.trim() !== "";
  // When the first page fails and no feed is there, neither placeholders nor NothingNew appear:
  // the error in ListTools is all that is told.
  return (
    <div className="screen listing">
      <ScreenHeader title="Что нового" backLabel="Назад" onBack={onBack}>
        <SectionNavBar {...{ onHome, onOpenChat, onOpenDocuments, openViewTab }} />
      </ScreenHeader>
      <ListTools error={error}>
        <Segments tabs label="Фильтр ленты" options={FeedFilters} value={filter} onChange={changeFilter} />
        <IconButton
          icon="refreshCw"
          label="Обновить ленту"
          title="Сверить ленту с сервером: показать самое свежее"
          busy={running === "first"}
          onClick={refresh}
        />
        <SearchField ofList placeholder="Поиск по названию..." value={typed} onChange={setTyped} />
      </ListTools>
      {!feed?.items.length ? (
        running === "first" || (!feed && !error) ? (
          <EntriesToCome />
        ) : (
          feed && (
            <NothingNew
              isSearching={isSearching}
              onOpenDocuments={filter === "all" ? onOpenDocuments : undefined}
            />
          )
        )
      ) : (
        <Rows
          className="entries feed"
          label="Что нового"
          rows={feed.items}
          query={filter}
          keyOf={feedItemKey}
          rowHeight={heightOf}
          onShow={(_from, to) => {
            // After a failure the button asks again.
            if (to === feed.items.length && !error) loadMore();
          }}
          opener={(item) => {
            const { label, section } = feedItemKind(item);
            return {
              ...waysTo(item),
              "aria-label": `${label}: ${item.title || UNTITLED}`,
              title: `Перейти в раздел «${section}»`,
            };
          }}
          foot={
            <div className="feed-foot">
              {running === "more" ? (
                <span className="note">Загрузка…</span>
              ) : (
                hasMore &&
                !isSearching && (
                  <Button small icon="refreshCw" title="Показать более старые события" onClick={loadMore}>
                    Показать ещё
                  </Button>
                )
              )}
              {feed.total > 0 && <span className="note tabular">Всего: {feed.total}</span>}
            </div>
          }
        >
          {(item) => <FeedCard item={item} />}
        </Rows>
      )}
      {menuNode}
    </div>
  );
}

const UNTITLED = "Без названия";

/**
 * Rows gets the height from here and not from the card, so both numbers must fit what FeedCard and
 * its styles draw: 82 with a description, 62 without one or while the item is undefined.
 */
const heightOf = (item: FeedItem | undefined) => (item?.description ? 82 : 62);

/**
 * The description depends on the same check as in heightOf; an empty one adds no line in either
 * place. Change them together.
 */
function FeedCard({ item }: { item: FeedItem }) {
  const { icon, label } = feedItemKind(item);
  const { title, description, created } = item;
  return (
    <>
      <Icon name={icon} size={16} />
      <span>
        <b className="ellipsis">{title || UNTITLED}</b>
        {description && <span className="feed-about ellipsis">{description}</span>}
        <span className="note tabular">
          {[label, formatUtc3DateTime(created)].filter(Boolean).join(" · ")}
        </span>
      </span>
    </>
  );
}

type NothingNewProps = { isSearching: boolean; onOpenDocuments?: () => void };

/**
 * The search is checked first, so that a vain one never suggests uploading a first document.
 */
function NothingNew({ isSearching, onOpenDocuments }: NothingNewProps) {
  if (isSearching)
    return (
      <EmptyState icon="search">
        <Said>Ничего не найдено</Said>
      </EmptyState>
    );
  // The callback comes only with the filter "all". Under another one an empty list doesn't mean
  // that the group has nothing.
  if (!onOpenDocuments) return <EmptyState icon="newspaper">Пока ничего нет</EmptyState>;
  return (
    <EmptyState
      icon="newspaper"
      action={
        <Button title="Загрузить первый документ — он появится в ленте" onClick={onOpenDocuments}>
          Открыть документы
        </Button>
      }
    >
      Пока ничего нет. Загрузите первый документ — он появится здесь.
    </EmptyState>
  );
}
