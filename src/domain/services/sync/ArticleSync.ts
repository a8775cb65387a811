import type { ArticleRepository } from "../../repositories/ArticleRepository.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import { entitySync, type SyncNeeds } from "./entitySync.ts";

type Needs = SyncNeeds & { articles: ArticleRepository; client: SavrionClient };

export type ArticleSync = ReturnType<typeof createArticleSync>;

/** Articles come from the server without their tags: those are as the user set them here, and are only sent. */
export function createArticleSync({ articles, client, ...needs }: Needs) {
  return entitySync(needs, {
    type: "article",
    logName: "ArticleSync",
    rows: articles,
    nameOf: ({ title }) => title,
    getPage: client.getArticles,
    deleteOnServer: client.deleteArticle,
    updateOnServer: client.updateArticle,
    createOnServer: client.createArticle,
    keepText,
    tagLinks: { links: articles, addTags: client.addArticleTags, removeTag: client.removeArticleTag },
  });

  /** As a new draft, which only its writer sees: others may have had their reasons. */
  async function keepText(id: number) {
    const article = await articles.getById(id);
    if (!article || !(await articles.getChanges(article)).description) return;
    const { title, description } = article;
    const draft = await articles.create({ title, description, access_level: "invitation_only" });
    for (const tag of await articles.getTags(id)) await articles.addTag(draft.id, tag.id);
    needs.tellUser?.({
      title: `Статью «${title}» удалили`,
      message: "Ваш новый текст стал черновиком, доступ — по приглашению.",
    });
  }
}
