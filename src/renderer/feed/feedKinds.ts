/*
 * Defines the filters of the feed, and for each kind of entry its icon, its words and the view it
 * leads to. FeedFilter is derived from the list, so a filter added there widens the type as well.
 */
import type { FeedItem } from "../../domain/services/client/documents.ts";

export const FeedFilters = [
  { value: "all", label: "Все", title: "Документы, статьи и видеоконференции одним списком" },
  { value: "document", label: "Документы", title: "Показать в ленте только документы" },
  { value: "article", label: "Статьи", title: "Показать в ленте только статьи" },
  { value: "conference", label: "Видеоконференции", title: "Показать в ленте только видеоконференции" },
] as const;

export type FeedFilter = (typeof FeedFilters)[number]["value"];

const FeedItemKinds = {
  document: { icon: "fileText", label: "Документ", section: "Документы", view: "documents" },
  article: { icon: "newspaper", label: "Статья", section: "Статьи", view: "articles" },
  conference: { icon: "video", label: "Видеоконференция", section: "Видеоконференции", view: "conferences" },
} as const;

/** A newer service may send kinds that are not known here: they count as documents. */
export function feedItemKind({ content_type }: FeedItem) {
  // Object.hasOwn passes over inherited names: a type such as "toString" would be found by a plain
  // lookup, but here it falls back to the document kind.
  return Object.hasOwn(FeedItemKinds, content_type) ? FeedItemKinds[content_type] : FeedItemKinds.document;
}
