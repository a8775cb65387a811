/**
 * A channel between the pages and the main process is known by its name. Its type also says what goes over it, so
 * that both ends have to agree.
 */
export type RequestChannel<Request, Answer> = string & {
  readonly request: Request;
  readonly answer: Answer;
} & AnsweredBy<(request: Unchecked<Request>, pageId: number) => Answer | Promise<Answer>>;

export type ReportChannel<Report> = string & { readonly report: Report };
export type EventChannel<Event> = string & { readonly event: Event };

export type AnsweredBy<Handler> = { readonly handler: Handler };

/** What a page sends has the fields that its channel promises; what stands in them has to be looked at. */
export type Unchecked<Message> = Message extends object
  ? { readonly [Field in keyof Message]?: unknown }
  : unknown;

/** A page asks and waits for the answer. The request is undefined where the channel says it all. */
export const requestChannel = <Request, Answer>(name: string) => name as RequestChannel<Request, Answer>;

/** A page tells the main process something. */
export const reportChannel = <Report>(name: string) => name as ReportChannel<Report>;

/** The main process tells a page something. */
export const eventChannel = <Event>(name: string) => name as EventChannel<Event>;
