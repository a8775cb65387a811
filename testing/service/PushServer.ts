import { randomUUID } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import { type WebSocket, WebSocketServer } from "ws";

type Registration = { group: string; user_login: string; endpoint: string };

/** Somebody wants to hear when the service has read it. */
export type WatchedDocument = { group: string; documentId: number; title?: string };

/** What the gateway sends, as `parsePushPayload` reads it. */
type Notification = { message: string; group: string; [field: string]: unknown };

/** Brings notifications to computers: each listens to a topic of its own, and gets later what it has missed. */
export class PushServer {
  /** Who wants to hear of which group; the gateway keeps them. */
  registrations: Registration[] = [];
  watched: WatchedDocument[] = [];
  readonly #topics = new Map<string, { id: string; event: "message"; message: string; title?: string }[]>();
  readonly #server = new WebSocketServer({ noServer: true });
  readonly #listeners = new Map<WebSocket, string>();

  get connections() {
    return this.#listeners.size;
  }

  /** Sends news of a group to every computer of its members; `title` names what they are about. */
  notify(notification: Notification, title?: string) {
    for (const { group, endpoint } of this.registrations) {
      const topic = new URL(endpoint).pathname.slice(1);
      if (group === notification.group) this.publish(topic, JSON.stringify(notification), title);
    }
  }

  publish(topic: string, message: string, title?: string) {
    const envelope = { id: randomUUID(), event: "message" as const, message, ...(title && { title }) };
    this.#topics.set(topic, [...(this.#topics.get(topic) ?? []), envelope]);
    for (const [socket, heard] of this.#listeners) {
      if (heard === topic) socket.send(JSON.stringify(envelope));
    }
  }

  /** What came on the topic after the message `since`; all of it when nobody knows that one. */
  messagesSince(topic: string, since: string | null) {
    const messages = this.#topics.get(topic) ?? [];
    return since === null ? [] : messages.slice(messages.findIndex(({ id }) => id === since) + 1);
  }

  /** Takes over a connection that asks for "/TOPIC/ws". */
  listen(request: IncomingMessage, connection: Duplex, head: Buffer) {
    const { pathname, searchParams } = new URL(request.url ?? "/", "https://push.example");
    const topic = pathname.split("/")[1] ?? "";
    this.#server.handleUpgrade(request, connection, head, (socket) => {
      this.#listeners.set(socket, topic);
      socket.on("close", () => this.#listeners.delete(socket));
      socket.send(JSON.stringify({ id: randomUUID(), event: "open" }));
      for (const message of this.messagesSince(topic, searchParams.get("since"))) {
        socket.send(JSON.stringify(message));
      }
    });
  }

  disconnectAll() {
    for (const socket of this.#listeners.keys()) socket.terminate();
  }
}
