/*
 * Reads, writes and tags articles, and hides that the server names the text differently in its
 * answers than in what it accepts. Answers that carry articles, from the list, creation and
 * update, pass through `mapArticleResponse`, so callers find the text in `description`. Deletion
 * and tag calls hand back the server's answer as it is.
 */
import type { Request } from "./groupRequests.ts";
import { type PageQuery, requestList, type ServicePage } from "./lists.ts";
import { path, withQuery } from "./paths.ts";

/** The article's text is in `description`, as it is stored here. */
export type ServiceArticle = {
  id: number;
  uuid: string;
  title: string;
  description: string | null;
  status: "draft" | "published" | "archived";
  access_level: "link" | "public" | "group_members" | "invitation_only";
  created: string;
  updated_at: string;
};

type ArticleFields = {
  title: string;
  description?: string | null;
  status?: ServiceArticle["status"] | null;
  access_level?: ServiceArticle["access_level"] | null;
};

export function articleCalls(request: Request) {
  return {
    async getArticles({ page = 1, limit = 50, search }: PageQuery = {}) {
      const address = withQuery("/api/articles", { page, limit, search });
      const answer = await requestList<ServicePage<AnsweredArticle>>(request, address);
      return { ...answer, items: answer.items.map(mapArticleResponse) };
    },

    async createArticle({
      title,
      description = null,
      status = "draft",
      access_level = "link",
      tag_ids = [],
    }: ArticleFields & { tag_ids?: number[] }) {
      // With no tags the member is left out of the body altogether instead of being sent as an
      // empty list.
      const tags = tag_ids.length ? { tag_ids } : {};
      const body = { title, description, status, access_level, ...tags };
      return mapArticleResponse(await request<AnsweredArticle>("POST", "/api/articles", { body }));
    },

    async updateArticle(id: number, fields: Partial<ArticleFields>) {
      // Picks the four known fields, so anything else on the object, such as an `id` from a whole
      // article, is not sent.
      const { title, description, status, access_level } = fields;
      const body = { title, description, status, access_level };
      return mapArticleResponse(await request<AnsweredArticle>("PATCH", path`/api/articles/${id}`, { body }));
    },

    deleteArticle: (id: number) => request<unknown>("DELETE", path`/api/articles/${id}`),

    addArticleTags: (id: number, tagIds: number[]) =>
      request<unknown>("POST", path`/api/articles/${id}/tags`, { body: { tag_ids: tagIds } }),

    removeArticleTag: (id: number, tagId: number) =>
      request<unknown>("DELETE", path`/api/articles/${id}/tags/${tagId}`),
  };
}

type AnsweredArticle = Omit<ServiceArticle, "description"> & {
  content?: string | null;
  description?: string | null;
};

/** The server takes an article's text as `description` but gives it back as `content`. */
function mapArticleResponse(article: AnsweredArticle): ServiceArticle {
  // A null answer passes through, where reading `content` from it would throw. `??` keeps an empty
  // text: `content: ""` gives `description: ""`, and only null or undefined moves on to the next
  // choice. The spread leaves `content` on the result, too.
  return article && { ...article, description: article.content ?? article.description ?? null };
}
