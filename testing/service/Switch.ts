/**
 * Makes requests fail or dawdle. Push one onto `service.switches`; the first that fits a request counts.
 * Without `status` or `fault` the endpoint answers as ever, after the delay.
 */
export type Switch = {
  /** "METHOD /path" of the requests, or a part of it; every request when it is missing. */
  match?: string;
  /** How many requests it holds for; without limit when it is missing. */
  times?: number;
  delayMs?: number;
  /** Answers this instead of asking the endpoint: nothing changes in the service, and a large body isn't kept. */
  status?: number;
  body?: string | Buffer;
  headers?: Record<string, string>;
  fault?:
    | "silence" // the request is taken and never answered
    | "drop-in-header" // the connection breaks in the middle of the header
    | "drop-in-body" // … in the middle of the body
    | "stall-in-body"; // half a body, then nothing
};

/** The switch for this request, used up by one. */
export function takeSwitch(switches: Switch[], request: string) {
  const found = switches.find(({ match = "", times = 1 }) => times > 0 && request.includes(match));
  if (found?.times !== undefined) found.times -= 1;
  return found;
}
