import type { ArticleRepository, ArticleRow } from "../../repositories/ArticleRepository.ts";
import { cutName } from "../../utils/cutName.ts";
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
    keepLost,
    tagLinks: { links: articles, addTags: client.addArticleTags, removeTag: client.removeArticleTag },
  });

  async function keepText(id: number, { isGone }: { isGone: boolean }) {
    const article = await articles.getById(id);
    const text = article && (await articles.getChanges(article)).description;
    if (!text) return false;
    const { title } = article;
    await addDraft(article, { title: isGone ? title : replacedTitle(title), description: text });
    if (isGone) {
      await needs.tellUser({
        title: `Статью «${title}» удалили`,
        message: "Ваш новый текст стал черновиком, доступ — по приглашению.",
      });
    }
    return true;
  }

  async function keepLost(id: number, texts: string[]) {
    const article = await articles.getById(id);
    if (!article) return;
    const title = replacedTitle(article.title);
    for (const description of texts) await addDraft(article, { title, description });
    await needs.tellUser({
      title: `Статью «${article.title}» изменили двое`,
      message: "Остался более поздний текст, другой — в вашем черновике.",
    });
  }

  /** Only its writer sees it: others may have had their reasons. */
  async function addDraft({ id }: ArticleRow, fields: Pick<ArticleRow, "title" | "description">) {
    const draft = await articles.create({ ...fields, access_level: "invitation_only" });
    for (const tag of await articles.getTags(id)) await articles.addTag(draft.id, tag.id);
    // He hears of it in any case, also while it waits.
    await needs.syncMap.noteTold("article", draft.id);
  }
}

/** Beside the article, which goes on under its own. */
const replacedTitle = (title: string) => `${cutName(title)} (заменённый текст)`;
