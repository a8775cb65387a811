/*
 * Keeps the tags of a group and the links between tags and rows. Links lie in one flat list per
 * group, and each names the kind of row, its id and the tag, so the same functions serve tags,
 * articles, documents and conferences. The routes for linking are built once per kind, and those
 * for tags themselves are joined to the routes that list, add, change and delete tags.
 */
import { randomUUID } from "node:crypto";
import type { ServiceTag as Tag } from "../../src/domain/services/client/tags.ts";
import { type Group, timeOfChange } from "./Group.ts";
import { find, type MemberCall, member, nextId, pageOf, Refusal, Reply, type Routes, text } from "./Route.ts";

export type { Tag };

/**
 * These words serve at once as fields of the group, as parts of the paths and as the kind stored
 * in a link, so they have to agree in all three.
 */
type Tagged = "tags" | "articles" | "documents" | "conferences";

/** Which row bears which tag. The tags of a tag are its parents. */
export type TagLink = { kind: Tagged; id: number; tagId: number };

/**
 * The given fields come last, so a caller can set its own uuid and times, as the sample content
 * does. Whether the name is free is for the caller to check.
 */
export function addTag(group: Group, fields: Partial<Tag> & { name: string }) {
  const now = timeOfChange(group);
  const id = nextId(group.tags);
  const tag = { id, uuid: randomUUID(), description: null, created: now, updated_at: now, ...fields };
  group.tags.push(tag);
  return tag;
}

/**
 * The kind has to match as well as the id, because rows of different kinds can bear the same
 * number. The result follows the order of the group's tags, not that in which they were linked.
 */
export function tagsOf(group: Group, kind: Tagged, id: number) {
  const links = group.tagLinks.filter((link) => link.kind === kind && link.id === id);
  return group.tags.filter((tag) => links.some(({ tagId }) => tagId === tag.id));
}

/**
 * Tags are linked one by one, so those that come before a refused one stay linked. An id given
 * twice in one call is refused the second time.
 */
export function linkTags(group: Group, kind: Tagged, id: number, tagIds: unknown[]) {
  for (const tagId of tagIds) {
    const tag = find(group.tags, String(tagId), "Tag");
    // Compares objects, not ids, which works because both sides come from group.tags.
    if (tagsOf(group, kind, id).includes(tag)) throw new Refusal(409, "Tag is already linked");
    group.tagLinks.push({ kind, id, tagId: tag.id });
  }
}

/** Adding tags to the rows of one kind, and taking them off. */
export function tagLinkRoutes(kind: Tagged): Routes {
  // Finds the row or refuses, and names it in the singular by cutting the last letter: "documents"
  // gives "document".
  const row = ({ group, params }: MemberCall) =>
    find<{ id: number }>(group[kind], params.id, kind.slice(0, -1));
  return {
    [`GET /api/${kind}/:id/tags`]: member((call) =>
      pageOf(tagsOf(call.group, kind, row(call).id), call.query),
    ),

    // Conferences take one tag at a time.
    [`POST /api/${kind}/:id/tags`]: member((call) => {
      const { tag_ids, tag_id } = call.body;
      linkTags(call.group, kind, row(call).id, Array.isArray(tag_ids) ? tag_ids : [tag_id]);
      return new Reply(201, { ok: true });
    }),

    [`DELETE /api/${kind}/:id/tags/:tagId`]: member((call) => {
      const { id } = row(call);
      const { tagLinks } = call.group;
      // The id in the path is text while the one in the link is a number, hence the conversion.
      const index = tagLinks.findIndex(
        (link) => link.kind === kind && link.id === id && String(link.tagId) === call.params.tagId,
      );
      if (index < 0) throw new Refusal(404, "Tag is not linked");
      tagLinks.splice(index, 1);
      return new Reply(204);
    }),
  };
}

export const tagRoutes: Routes = {
  "GET /api/tags": member(({ group, query }) => {
    // Without a search the part is empty, and every name includes the empty text, so the whole
    // list is paged.
    const part = (query.get("search") ?? "").toLowerCase();
    return pageOf(
      group.tags.filter(({ name }) => name.toLowerCase().includes(part)),
      query,
    );
  }),

  "POST /api/tags": member(({ group, body }) => {
    const name = text(body, "name");
    if (group.tags.some((tag) => tag.name === name))
      throw new Refusal(409, "Tag with this name already exists");
    return new Reply(201, addTag(group, { name, description: (body.description as string | null) ?? null }));
  }),

  "PATCH /api/tags/:id": member(({ group, params, body }) => {
    const tag = find(group.tags, params.id, "Tag");
    // The tag itself is left out, so sending its present name again is no conflict. A body without
    // a name matches no other tag.
    if (group.tags.some((other) => other !== tag && other.name === body.name))
      throw new Refusal(409, "Tag with this name already exists");
    // The time comes after the body, so a client can't set updated_at itself.
    return Object.assign(tag, body, { updated_at: timeOfChange(group) });
  }),

  "DELETE /api/tags/:id": member(({ group, params }) => {
    const tag = find(group.tags, params.id, "Tag");
    group.tags.splice(group.tags.indexOf(tag), 1);
    group.tagLinks = group.tagLinks.filter((link) => link.tagId !== tag.id);
    return new Reply(204);
  }),

  ...tagLinkRoutes("tags"),
};
