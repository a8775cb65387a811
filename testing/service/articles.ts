/*
 * Keeps the articles of a group: search, creation, change and deletion. Requests carry the text as
 * `description`, which is renamed to `content` before it reaches the stored row.
 */
import { randomUUID } from "node:crypto";
import type { ServiceArticle } from "../../src/domain/services/client/articles.ts";
import { type Group, timeOfChange } from "./Group.ts";
import { find, member, nextId, pageOf, Reply, type Routes, text } from "./Route.ts";
import { linkTags, tagLinkRoutes } from "./tags.ts";

/** Texts are written as `description` and read as `content`. */
export type Article = Omit<ServiceArticle, "description"> & { content: string | null };

/**
 * `fields` are spread last and win over the defaults. Both dates come from one `timeOfChange`, so
 * a new article has equal ones.
 */
export function addArticle(group: Group, fields: Partial<Article> & { title: string }) {
  const now = timeOfChange(group);
  const article: Article = {
    id: nextId(group.articles),
    uuid: randomUUID(),
    content: null,
    status: "draft",
    access_level: "link",
    created: now,
    updated_at: now,
    ...fields,
  };
  group.articles.push(article);
  return article;
}

/**
 * In PATCH a missing `description` makes the third argument `false`, which `Object.assign` skips,
 * so the text stays; null clears it. An unknown id is refused before anything is changed.
 */
export const articleRoutes: Routes = {
  "GET /api/articles": member(({ group, query }) => {
    const part = (query.get("search") ?? "").toLowerCase();
    return pageOf(
      group.articles.filter(({ title }) => title.toLowerCase().includes(part)),
      query,
    );
  }),

  "POST /api/articles": member(({ group, body }) => {
    const { tag_ids, description, ...fields } = body;
    const content = typeof description === "string" ? description : null;
    // The title is set after the spread so that the checked one counts. Tags can be linked only
    // afterwards, when the article has its id.
    const article = addArticle(group, { ...fields, title: text(body, "title"), content });
    if (Array.isArray(tag_ids)) linkTags(group, "articles", article.id, tag_ids);
    return new Reply(201, article);
  }),

  "PATCH /api/articles/:id": member(({ group, params, body: { description, ...fields } }) =>
    Object.assign(
      find(group.articles, params.id, "Article"),
      fields,
      description !== undefined && { content: description },
      { updated_at: timeOfChange(group) },
    ),
  ),

  "DELETE /api/articles/:id": member(({ group, params }) => {
    // Removes the row in place: `nextId` remembers the last id by the array itself, and a new
    // array would lose it.
    group.articles.splice(group.articles.indexOf(find(group.articles, params.id, "Article")), 1);
    return new Reply(204);
  }),

  ...tagLinkRoutes("articles"),
};
