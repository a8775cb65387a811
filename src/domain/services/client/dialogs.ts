/*
 * Turns calls about dialogs into requests through the one request function handed in, and keeps no
 * state of its own. Ids go through the path template into the address, list options through
 * withQuery, and the remaining fields into a JSON body. Where an id is checked first, the method
 * is async, so a refused argument reaches the caller as a rejected promise, like a failed request.
 * The answer types are only declared here; nothing in these calls compares them with what arrives.
 */
import type { DialogAccess } from "../../utils/chat.ts";
import type { Request } from "./groupRequests.ts";
import { requestList, type ServicePage } from "./lists.ts";
import { path, withQuery } from "./paths.ts";
import { requireArgument } from "./requireArgument.ts";

type Id = number | string;

export type ServiceDialog = {
  id: number;
  uuid: string;
  user_id: number;
  title: string | null;
  mode: string;
  graph_mode: string | null;
  access_level: DialogAccess;
  share_link_hash: string | null;
  created: string;
  updated_at: string;
  /** In lists only. */
  message_count?: number;
  /** Of a single dialog only. */
  messages?: ServiceMessage[];
};

export type ServiceMessage = {
  id: number;
  uuid: string;
  role: "user" | "assistant";
  content: string;
  /** Some answers call it `created_at`. */
  created?: string;
  created_at?: string;
  sources?: unknown;
  trace_id?: string | null;
};

export type DialogViewer = { id: number; dialog_id: number; user_id: number; role: "viewer" };

export type FoundUser = { id: number; name: string; email: string };

type NewDialog = {
  mode?: string;
  graph_mode?: string | null;
  title?: string | null;
  access_level?: DialogAccess;
};

/**
 * Only createDialog sets its own limit; the other calls leave the timeout to request.
 */
const CREATE_TIMEOUT_MS = 60_000;

/** The dialogs with the assistant, their messages and who may read them. */
export function dialogCalls(request: Request) {
  return {
    // Defaults work for a missing argument and for each missing field: getDialogs({ limit: 1 })
    // asks for page 1 with limit 1.
    getDialogs: ({ page = 1, limit = 50 }: { page?: number; limit?: number } = {}) =>
      requestList<ServicePage<ServiceDialog>>(request, withQuery("/api/v1/dialogs", { page, limit })),

    createDialog: (dialog: NewDialog = {}) => {
      const { mode = "agent_pattern", graph_mode, title, access_level = "group_members" } = dialog;
      // An empty string or null becomes undefined and so drops out of the JSON: { title: "", mode:
      // "auto" } is sent as mode and access_level alone.
      const body = { mode, access_level, graph_mode: graph_mode || undefined, title: title || undefined };
      return request<ServiceDialog>("POST", "/api/v1/dialogs", { body, timeoutMs: CREATE_TIMEOUT_MS });
    },

    getDialog: (id: Id) => request<ServiceDialog>("GET", path`/api/v1/dialogs/${id}`),

    // Sends the fields as given, so unlike in createDialog an empty or null title is really sent.
    updateDialog: (id: Id, fields: Partial<Pick<ServiceDialog, "title" | "access_level">>) =>
      request<unknown>("PATCH", path`/api/v1/dialogs/${id}`, { body: fields }),

    deleteDialog: (id: Id) => request<unknown>("DELETE", path`/api/v1/dialogs/${id}`),

    generateShareLink: (id: Id) =>
      request<{ share_link_hash: string }>("POST", path`/api/v1/dialogs/${id}/share-link`),

    // Null sources are left out of the body, while an empty array is sent.
    addDialogMessage: (
      id: Id,
      { role, content, sources }: { role: ServiceMessage["role"]; content: string; sources?: unknown },
    ) =>
      request<ServiceMessage>("POST", path`/api/v1/dialogs/${id}/messages`, {
        body: { role, content, sources: sources ?? undefined },
      }),

    async updateDialogMessage(dialogId: Id, messageId: Id, { content }: { content: string }) {
      // The && passes on the first empty value, so one check covers both ids; 0 and "" count as
      // missing too.
      requireArgument(dialogId && messageId, "dialogId/messageId");
      const address = path`/api/v1/dialogs/${dialogId}/messages/${messageId}`;
      return await request<ServiceMessage>("PUT", address, { body: { content } });
    },

    deleteDialogMessage: (dialogId: Id, messageId: Id) =>
      request<unknown>("DELETE", path`/api/v1/dialogs/${dialogId}/messages/${messageId}`),

    async getDialogViewers(dialogId: Id) {
      requireArgument(dialogId, "dialogId");
      return await request<DialogViewer[]>("GET", path`/api/v1/dialogs/${dialogId}/viewers`);
    },

    async addDialogViewer(dialogId: Id, userId: Id) {
      requireArgument(dialogId && userId, "dialogId/userId");
      // The user id travels in the body here, but in the address when the viewer is removed.
      const body = { user_id: userId };
      return await request<DialogViewer>("POST", path`/api/v1/dialogs/${dialogId}/viewers`, { body });
    },

    async removeDialogViewer(dialogId: Id, userId: Id) {
      requireArgument(dialogId && userId, "dialogId/userId");
      return await request<{ removed: true }>("DELETE", path`/api/v1/dialogs/${dialogId}/viewers/${userId}`);
    },

    /** By a part of the name or e-mail; open to every member. */
    searchUsers: (q = "", { limit = 20 }: { limit?: number } = {}) =>
      request<FoundUser[]>("GET", withQuery("/api/users/search", { q, limit })),
  };
}
