import type { ArticleFields } from "../domain/repositories/ArticleRepository.ts";
import { backgroundPull } from "./backgroundPull.ts";
import { orEmpty } from "./orEmpty.ts";
import { articleSync, articles } from "./services.ts";
import { setTags } from "./setTags.ts";

export const ARTICLE_COMMANDS = {
  "articles.list": orEmpty(articlesList),
  "articles.get": articlesGet,
  "articles.save": orEmpty(articlesSave),
  "articles.delete": articlesDelete,
};

type ListRequest = {
  search?: string;
  refresh?: boolean;
  /** Also while the server is left alone because it was not reached a moment ago. */
  userRefresh?: boolean;
};

/** Answers from this computer; with `refresh`, an "articles-updated" follows when the server's list is here. */
export async function articlesList({ search, refresh, userRefresh }: ListRequest) {
  if (refresh === true) {
    void backgroundPull(articleSync.pull, "articles-updated", { alwaysEvent: true, byUser: userRefresh });
  }
  return search ? articles.search(search) : articles.getAll();
}

export async function articlesGet({ id }: { id: number }) {
  const article = await articles.getById(id);
  if (!article) throw new Error("Статья не найдена");
  return { article, tags: await articles.getTags(id) };
}

type ArticleForm = {
  id?: number | null;
  fields?: Partial<ArticleFields>;
  /** Null leaves the tags as they are; without it the article loses them all. */
  tagIds?: number[] | null;
};

export async function articlesSave({ id: knownId, fields = {}, tagIds = [] }: ArticleForm) {
  const { id } = await (knownId == null ? articles.create(fields) : articles.update(knownId, fields));
  if (Array.isArray(tagIds)) await setTags(articles, id, tagIds);
  pushQuietly();
  return { id };
}

export async function articlesDelete({ id }: { id: number }) {
  await articles.softDelete(id);
  pushQuietly();
  return true;
}

/** What fails has been logged, and waits for the next sync. */
function pushQuietly() {
  articleSync.push().catch(() => {});
}
