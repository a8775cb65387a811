/*
 * Builds the calls for tags and for the links between a tag and its parents on top of the request
 * function it is given, and keeps no state. The list goes through requestList with a query, the
 * others straight through request.
 */
import type { Request } from "./groupRequests.ts";
import { type PageQuery, requestList, type ServicePage } from "./lists.ts";
import { path, withQuery } from "./paths.ts";

export type ServiceTag = {
  id: number;
  uuid: string;
  name: string;
  description: string | null;
  created: string;
  updated_at: string;
};

export function tagCalls(request: Request) {
  return {
    getTags: ({ page = 1, limit = 50, search }: PageQuery = {}) =>
      requestList<ServicePage<ServiceTag>>(request, withQuery("/api/tags", { page, limit, search })),

    // A missing description is sent as null, so the key is in the body either way.
    createTag: ({ name, description = null }: { name: string; description?: string | null }) =>
      request<ServiceTag>("POST", "/api/tags", { body: { name, description } }),

    // Nothing is defaulted here, or an update of the name alone would send a null description too.
    updateTag: (id: number, { name, description }: { name?: string; description?: string | null }) =>
      request<ServiceTag>("PATCH", path`/api/tags/${id}`, { body: { name, description } }),

    deleteTag: (id: number) => request<unknown>("DELETE", path`/api/tags/${id}`),

    addParentTags: (id: number, parentIds: number[]) =>
      request<unknown>("POST", path`/api/tags/${id}/tags`, { body: { tag_ids: parentIds } }),

    removeParentTag: (id: number, parentId: number) =>
      request<unknown>("DELETE", path`/api/tags/${id}/tags/${parentId}`),
  };
}
