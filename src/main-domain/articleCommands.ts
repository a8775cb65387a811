import type { ArticleFields, ArticleRow } from "../domain/repositories/ArticleRepository.ts";
import { backgroundPull, type RefreshRequest } from "./backgroundPull.ts";
import { backgroundPush } from "./backgroundPush.ts";
import { orEmpty } from "./orEmpty.ts";
import { refreshListed } from "./refreshListed.ts";
import { bringNewest, rowEditor, type SavedRow } from "./rowEditor.ts";
import { articleSync, articles, savrionClient } from "./services.ts";
import { setTags } from "./setTags.ts";
import { emitChatEvent } from "./sinks.ts";

export const ARTICLE_COMMANDS = {
  "articles.list": orEmpty(articlesList),
  "articles.get": articlesGet,
  "articles.save": orEmpty(articlesSave),
  "articles.delete": articlesDelete,
};

type ListRequest = RefreshRequest & { search?: string };

/** Answers from this computer; with `refresh`, an "articles-updated" follows when the server's list is here. */
export async function articlesList({ search, refresh, userRefresh, ifOld }: ListRequest) {
  if (refresh === true) {
    const { pull, push } = articleSync;
    void backgroundPull("articles-updated", pull, { userRefresh, ifOld, push });
  }
  return search ? articles.search(search) : articles.getAll();
}

/** With `refresh` as the server has it, if that can be reached. */
export async function articlesGet({ id, refresh = false }: { id: number; refresh?: boolean }) {
  const known = await articles.getById(id);
  if (refresh) await bringNewest(editedArticles, id);
  const article = await articles.getById(id);
  if (article?.updated_at !== known?.updated_at) emitChatEvent("articles-updated", {});
  if (!article) throw new Error("Статья не найдена");
  return { article, tags: await articles.getTags(id) };
}

type ArticleForm = {
  id?: number | null;
  /** Of an article that is there already, those that were changed. */
  fields?: Partial<ArticleFields>;
  /** What the user knows to stand there. Newer text is not replaced then, but answered as `unseen`. */
  seen?: object | null;
  /** Null leaves the tags as they are; without it the article loses them all. */
  tagIds?: number[] | null;
};

export async function articlesSave({ id: knownId, fields = {}, seen, tagIds = [] }: ArticleForm) {
  const { id, unseen }: SavedRow = await (knownId == null
    ? articles.create(fields)
    : editArticle(knownId, { fields, seen }));
  if (unseen) return { id, unseen };
  if (Array.isArray(tagIds)) await setTags(articles, id, tagIds);
  void backgroundPush("articles-updated", articleSync.push);
  return { id };
}

const editedArticles = {
  ...articles,
  refresh: (article: ArticleRow) =>
    refreshListed(article, article.title, { getPage: savrionClient.getArticles, sync: articleSync }),
};

const editArticle = rowEditor<ArticleRow, Partial<ArticleFields>>({
  ...editedArticles,
  sendAfterList: articleSync.sendAfterList,
  changeEvent: "articles-updated",
  notFound: "Статью удалили, пока вы писали. Скопируйте свой текст, чтобы он не пропал.",
});

export async function articlesDelete({ id }: { id: number }) {
  await articles.softDelete(id);
  void backgroundPush("articles-updated", articleSync.push);
  return true;
}
