type Id = number | string;

/** What a push message says. The ids are those of the service. */
export type NotificationPayload = {
  title: string;
  message: string;
  click: string | null;
  tags: unknown[];
  priority: number;
  category: string | null;
  dialogId: Id | null;
  documentId: Id | null;
  conferenceId: Id | null;
  group: string | null;
};

/** Stands where the sender gave none. */
export const DEFAULT_TITLE = "Korvan";
const DEFAULT_PRIORITY = 3;

/** Reads the body of a push message; null when it has nothing to say. */
export function parsePushPayload(body: unknown): NotificationPayload | null {
  const fields = readBody(body);
  if (!fields) return null;
  const title = nonEmptyText(fields.title);
  const message = typeof fields.message === "string" ? fields.message : "";
  if (!title && !message) return null;
  return {
    title: title ?? DEFAULT_TITLE,
    message,
    click: nonEmptyText(fields.click),
    tags: Array.isArray(fields.tags) ? fields.tags : [],
    priority: Number.isFinite(fields.priority) ? Number(fields.priority) : DEFAULT_PRIORITY,
    category: nonEmptyText(fields.category),
    dialogId: toId(fields.dialogId),
    documentId: toId(fields.documentId),
    conferenceId: toId(fields.conferenceId),
    group: nonEmptyText(fields.group),
  };
}

function readBody(body: unknown): Record<string, unknown> | null {
  if (typeof body !== "string") return typeof body === "object" && body !== null ? { ...body } : null;
  const text = body.trim();
  if (!text) return null;
  if (text.startsWith("{")) {
    try {
      return JSON.parse(text);
    } catch {
      // Not data after all, so the text itself is the message.
    }
  }
  return { message: text };
}

const nonEmptyText = (value: unknown) => (typeof value === "string" && value !== "" ? value : null);

const toId = (value: unknown): Id | null =>
  typeof value === "string" || typeof value === "number" ? value : null;
