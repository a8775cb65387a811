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
    tagLinks: { links: articles, addTags: client.addArticleTags, removeTag: client.removeArticleTag },
  });
}
