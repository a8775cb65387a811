/*
 * Keeps the dialogs of a group with their messages and viewers, and answers the requests about
 * them. Reading goes through `readableDialog`, and the routes that change an existing dialog go
 * through `ownDialog`, which adds the check for the owner. Both return the stored object, so
 * handlers edit it in place. Replies with a whole dialog leave out the viewers, and the list sends
 * a count in place of the messages.
 */
import { randomUUID } from "node:crypto";
import type {
  DialogViewer,
  ServiceDialog,
  ServiceMessage,
} from "../../src/domain/services/client/dialogs.ts";
import type { Group } from "./Group.ts";
import { find, type MemberCall, member, nextId, pageOf, Refusal, Reply, type Routes, text } from "./Route.ts";

export type Dialog = Omit<ServiceDialog, "messages" | "message_count"> & {
  messages: ServiceMessage[];
  viewers: DialogViewer[];
};

/**
 * The fields come last and win over the defaults. The create route sets `user_id` after the body,
 * so the dialog belongs to the caller whatever the body says.
 */
export function addDialog(group: Group, fields: Partial<Dialog> & { user_id: number }) {
  const now = new Date().toISOString();
  const dialog: Dialog = {
    id: nextId(group.dialogs),
    uuid: randomUUID(),
    title: null,
    mode: "agent_pattern",
    graph_mode: null,
    access_level: "group_members",
    share_link_hash: null,
    created: now,
    updated_at: now,
    messages: [],
    viewers: [],
    ...fields,
  };
  group.dialogs.push(dialog);
  return dialog;
}

type NewMessage = Pick<ServiceMessage, "role" | "content"> & Partial<ServiceMessage>;

export function addMessage(group: Group, dialog: Dialog, fields: NewMessage) {
  // Message ids run through all dialogs of the group, and none is given twice.
  group.lastMessageId += 1;
  const message: ServiceMessage = {
    id: group.lastMessageId,
    uuid: randomUUID(),
    created: new Date().toISOString(),
    sources: null,
    trace_id: null,
    ...fields,
  };
  // The dialog keeps its `updated_at`: that tells of its title and access only.
  dialog.messages.push(message);
  return message;
}

export const dialogRoutes: Routes = {
  // The only list that tells an ended session nothing; the profile refuses it.
  "GET /api/v1/dialogs": member(listDialogs, ({ query }) => pageOf([], query)),

  "POST /api/v1/dialogs": member(
    ({ group, user, body }) => new Reply(201, record(addDialog(group, { ...body, user_id: user.id }))),
  ),

  "GET /api/v1/dialogs/:id": member((call) => record(readableDialog(call))),

  "PATCH /api/v1/dialogs/:id": member((call) =>
    record(Object.assign(ownDialog(call), call.body, { updated_at: new Date().toISOString() })),
  ),

  "DELETE /api/v1/dialogs/:id": member((call) => {
    // `ownDialog` runs first and may refuse, in which case the list stays as it was.
    call.group.dialogs.splice(call.group.dialogs.indexOf(ownDialog(call)), 1);
    return new Reply(204);
  }),

  "POST /api/v1/dialogs/:id/share-link": member((call) => {
    const dialog = ownDialog(call);
    // Asking again makes a new hash and overwrites the one before it; a dialog has one at a time.
    dialog.share_link_hash = randomUUID().replaceAll("-", "");
    return { share_link_hash: dialog.share_link_hash };
  }),

  "POST /api/v1/dialogs/:id/messages": member((call) => {
    const role = text(call.body, "role") as ServiceMessage["role"];
    const fields = { ...call.body, role, content: text(call.body, "content") };
    // The arguments are worked out before the call, so a refusal by `ownDialog` uses up no message
    // id.
    return new Reply(201, addMessage(call.group, ownDialog(call), fields));
  }),

  "PUT /api/v1/dialogs/:id/messages/:messageId": member((call) => {
    const message = find(ownDialog(call).messages, call.params.messageId, "Message");
    // Only the content is replaced: the id, the role and the place in the dialog stay, and so does
    // the dialog's `updated_at`.
    message.content = text(call.body, "content");
    return message;
  }),

  "DELETE /api/v1/dialogs/:id/messages/:messageId": member((call) => {
    const { messages } = ownDialog(call);
    messages.splice(messages.indexOf(find(messages, call.params.messageId, "Message")), 1);
    return new Reply(204);
  }),

  "GET /api/v1/dialogs/:id/viewers": member((call) => ownDialog(call).viewers),

  "POST /api/v1/dialogs/:id/viewers": member((call) => {
    const dialog = ownDialog(call);
    const user = find(call.group.users, String(call.body.user_id), "User");
    // One entry for each user, since removal looks for the user id and takes out the first match.
    if (dialog.viewers.some((viewer) => viewer.user_id === user.id)) {
      throw new Refusal(409, "User is already a viewer");
    }
    const viewer: DialogViewer = {
      id: nextId(dialog.viewers),
      dialog_id: dialog.id,
      user_id: user.id,
      role: "viewer",
    };
    dialog.viewers.push(viewer);
    return new Reply(201, viewer);
  }),

  "DELETE /api/v1/dialogs/:id/viewers/:userId": member((call) => {
    const { viewers } = ownDialog(call);
    // The path gives text, so the stored id is turned into text as well. Here `userId` is the id
    // of the user, not that of the viewer entry.
    const index = viewers.findIndex((viewer) => String(viewer.user_id) === call.params.userId);
    if (index < 0) throw new Refusal(404, "Viewer not found");
    viewers.splice(index, 1);
    return { removed: true };
  }),
};

function listDialogs({ group, user, query }: MemberCall) {
  const readable = group.dialogs.filter((dialog) => mayRead(dialog, user.id));
  // ISO dates in UTC sort correctly as plain text. `toSorted` makes a new array, so the group
  // keeps its own order.
  const newestFirst = readable.toSorted((a, b) => (a.updated_at < b.updated_at ? 1 : -1));
  const page = pageOf(newestFirst, query);
  // Messages are counted after paging, and their content does not go into the list.
  const items = page.items.map(({ messages, viewers, ...dialog }) => ({
    ...dialog,
    message_count: messages.length,
  }));
  return { ...page, items };
}

function readableDialog({ group, user, params }: MemberCall) {
  const dialog = find(group.dialogs, params.id, "Dialog");
  if (!mayRead(dialog, user.id)) throw new Refusal(403, "Access denied");
  return dialog;
}

/**
 * Checks in two steps, so the refusals differ: someone who may not read the dialog gets "Access
 * denied", and a reader who is not the owner learns that ownership is needed.
 */
function ownDialog(call: MemberCall) {
  const dialog = readableDialog(call);
  if (dialog.user_id !== call.user.id) throw new Refusal(403, "Only the owner can do this");
  return dialog;
}

/**
 * At any level other than invitation-only every user may read. The owner can read without being a
 * viewer, and viewers gain the right to read but not to change.
 */
function mayRead({ user_id, access_level, viewers }: Dialog, userId: number) {
  const isInvited = viewers.some((viewer) => viewer.user_id === userId);
  return user_id === userId || isInvited || access_level !== "invitation_only";
}

/** Viewers are listed on their own. */
function record({ viewers, ...dialog }: Dialog) {
  return dialog;
}
