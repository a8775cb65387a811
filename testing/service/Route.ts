import type { IncomingHttpHeaders, ServerResponse } from "node:http";
import type { Group } from "./Group.ts";
import type { PushServer } from "./PushServer.ts";
import type { User } from "./users.ts";

/** What an endpoint is given. `body` is the parsed JSON or the text fields of a form. */
export type RootCall = {
  groups: Map<string, Group>;
  push: PushServer;
  origin: string;
  params: Record<string, string>;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  body: Record<string, unknown>;
  file: UploadedFile | null;
};
export type GroupCall = RootCall & { group: Group };
export type MemberCall = GroupCall & { user: User };

export type UploadedFile = { filename: string; type: string; bytes: Buffer };

export type Route =
  | { access: "root"; answer: (call: RootCall) => unknown }
  | { access: "open"; answer: (call: GroupCall) => unknown }
  | {
      access: "member" | "admin";
      answer: (call: MemberCall) => unknown;
      /** What a session that has ended is told in place of a refusal. */
      answerEnded?: (call: GroupCall) => unknown;
    };

/** "METHOD /path/:param" to what answers it; the first match counts, so fixed words come before params. */
export type Routes = Record<string, Route>;

/** At the server root, outside any group. */
export const root = (answer: (call: RootCall) => unknown): Route => ({ access: "root", answer });
/** In a group, for everybody. */
export const open = (answer: (call: GroupCall) => unknown): Route => ({ access: "open", answer });
/** In a group, with a session. */
export const member = (
  answer: (call: MemberCall) => unknown,
  answerEnded?: (call: GroupCall) => unknown,
): Route => ({ access: "member", answer, answerEnded });
/** In a group, for its administrators. */
export const admin = (answer: (call: MemberCall) => unknown): Route => ({ access: "admin", answer });

/** A body that writes itself, for as long as it likes. */
export type Stream = (response: ServerResponse) => void;

/** An answer other than status 200 with JSON. */
export class Reply {
  readonly status: number;
  readonly body: unknown;
  readonly headers: Record<string, string>;

  constructor(status: number, body: unknown = null, headers: Record<string, string> = {}) {
    this.status = status;
    this.body = body;
    this.headers = headers;
  }
}

/** Ends a call with the service's error form. */
export class Refusal extends Error {
  readonly status: number;
  readonly body: Record<string, unknown>;

  constructor(status: number, detail: unknown, more: Record<string, unknown> = {}) {
    super(String(detail));
    this.status = status;
    this.body = { detail, ...more };
  }
}

/** The row that a path parameter names. */
export function find<Row extends { id: number }>(rows: Row[], id: string | undefined, what: string): Row {
  const row = rows.find((candidate) => String(candidate.id) === id);
  if (!row) throw new Refusal(404, `${what} not found`);
  return row;
}

/** One page of a list, by the query keys `page` and `limit`. */
export function pageOf<Item>(items: Item[], query: URLSearchParams) {
  const page = Number(query.get("page") ?? 1);
  const limit = Number(query.get("limit") ?? 50);
  return {
    items: items.slice((page - 1) * limit, page * limit),
    total: items.length,
    page,
    limit,
    pages: Math.ceil(items.length / limit),
  };
}

/** A required text of the body. */
export function text(body: Record<string, unknown>, field: string) {
  const value = body[field];
  if (typeof value === "string" && value !== "") return value;
  throw new Refusal(422, [{ loc: ["body", field], msg: "Field required", type: "missing" }]);
}

const lastIds = new WeakMap<{ id: number }[], number>();

/** The id of a deleted row is not given again. */
export function nextId(rows: { id: number }[]) {
  const id = Math.max(lastIds.get(rows) ?? 0, ...rows.map((row) => row.id)) + 1;
  lastIds.set(rows, id);
  return id;
}
