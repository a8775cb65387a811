import { randomUUID } from "node:crypto";
import type { ServerResponse } from "node:http";
import { setTimeout as delay } from "node:timers/promises";
import type { ServiceMessage } from "../../src/domain/services/client/dialogs.ts";
import { addMessage } from "./dialogs.ts";
import type { Group } from "./Group.ts";

/** What becomes of a question: what the stream of its job carries, when, and what is stored in the dialog. */
export type Script = (job: Job) => Promise<void> | void;

type AnswerEvent = { type: string; [field: string]: unknown };

type Delivery = (reader: ServerResponse) => void;

/** A question that the service works at, whether somebody reads the stream or not. What nobody has read yet waits. */
export class Job {
  /** A paused run is resumed and cancelled by this id, too. */
  readonly id = randomUUID();
  readonly group: Group;
  /** As it was asked for, in the names of the service. */
  readonly request: Record<string, unknown>;
  isOver = false;
  isPaused = false;

  readonly #unread: Delivery[] = [];
  #reader: ServerResponse | null = null;
  readonly #cancelled = new AbortController();

  constructor(group: Group, request: Record<string, unknown>) {
    this.group = group;
    this.request = request;
  }

  /** Returns at once. A cancelled script ends at its next `wait`. */
  play(script: Script) {
    const played = async () => script(this);
    played()
      .catch((error) => {
        if (!this.isCancelled) throw error;
      })
      .finally(() => this.end());
  }

  send(event: AnswerEvent) {
    this.#deliver((reader) => reader.write(`data: ${JSON.stringify(event)}\n\n`));
  }

  heartbeat() {
    this.#deliver((reader) => reader.write(": heartbeat\n\n"));
  }

  /** Writes nothing more until somebody resumes the run, here or in a browser. */
  pause() {
    this.isPaused = true;
    this.send({ type: "paused", run_id: this.id });
  }

  /** Breaks the connection in the middle of a line. */
  cut() {
    this.#deliver((reader) => {
      this.#reader = null;
      reader.write('data: {"type": "cont', () => reader.destroy());
    });
  }

  /** Ends the response; a stream that is read to here begins no more. The script can still go on. */
  end() {
    if (this.isOver) return;
    this.isOver = true;
    this.#deliver((reader) => {
      this.#reader = null;
      reader.end();
    });
  }

  async wait(ms: number) {
    await delay(ms, undefined, { signal: this.#cancelled.signal, ref: false });
  }

  /** Writes the answer into the dialog of the question. */
  store(content: string, more: Partial<ServiceMessage> = {}) {
    if (!this.dialog) throw new Error("The question belongs to no dialog");
    return addMessage(this.group, this.dialog, { role: "assistant", content, ...more });
  }

  get dialog() {
    return this.group.dialogs.find(({ id }) => id === this.request.dialog_id);
  }

  cancel() {
    this.#cancelled.abort();
  }

  get isCancelled() {
    return this.#cancelled.signal.aborted;
  }

  get isReadToTheEnd() {
    return this.isOver && this.#unread.length === 0;
  }

  /** Gives the rest of the stream to this response. */
  readInto(response: ServerResponse) {
    response.writeHead(200, { "Content-Type": "text/event-stream" });
    response.flushHeaders();
    response.once("close", () => {
      if (this.#reader === response) this.#reader = null;
    });
    this.#reader = response;
    while (this.#reader) {
      const delivery = this.#unread.shift();
      if (!delivery) break;
      delivery(response);
    }
  }

  #deliver(delivery: Delivery) {
    if (this.#reader) delivery(this.#reader);
    else this.#unread.push(delivery);
  }
}
