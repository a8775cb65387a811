import { errorMessage } from "./errorMessage.ts";

type Details = { status?: number; cause?: unknown };

class ServiceError extends Error {
  /** The HTTP status, where the server gave one. */
  readonly status: number | undefined;

  constructor(message: string, { status, cause }: Details = {}) {
    super(message, cause === undefined ? undefined : { cause });
    this.status = status;
  }
}

/** Whether the server or the way to it is at fault, and not this computer. */
export const isServiceError = (error: unknown) => error instanceof ServiceError;

/** Credentials are missing or were refused. */
export class AuthError extends ServiceError {
  override readonly name = "AuthError";
}

/** Whether it takes the user to sign in again: what is stored for it is missing, or is not accepted any more. */
export const isSignInRefused = (error: unknown) =>
  error instanceof AuthError && (error.status === undefined || error.status === 401);

/** Whether the server takes no sign-ins for a minute, after many. The refusal carries no status; only its text tells. */
export const isSignInPaused = (error: unknown) =>
  error instanceof AuthError && error.message.includes("(429)");

/** The server was not reached, or did not answer in time. */
export class NetworkError extends ServiceError {
  override readonly name = "NetworkError";
}

/** Whether an answer was waited for in vain. The same may come when less is asked for. */
export function isTimeout(error: unknown) {
  return error instanceof NetworkError && error.message.startsWith("Request timed out");
}

const GATEWAY_STATUSES = [502, 503, 504];

/**
 * Whether nobody has answered, or only what stands before the server: a gateway, or the sign-in page of a network. Some
 * minutes later it may let us in, as after too many sign-ins.
 */
export const isUnreached = (error: unknown) =>
  error instanceof NetworkError || GATEWAY_STATUSES.includes(statusOf(error) ?? 0) || isSignInPaused(error);

/** The server failed. */
export class ServerError extends ServiceError {
  override readonly name = "ServerError";
}

/** The server's answer is longer than what this computer takes at once. */
export class OversizedAnswer extends ServerError {}

/** The server refused the request, or an argument is missing and none was sent (status 400). */
export class ClientError extends ServiceError {
  override readonly name = "ClientError";
  /** What the server said: its detail, or for uploads the whole answer. */
  readonly body: unknown;

  constructor(message: string, { body, ...details }: Details & { body?: unknown } = {}) {
    super(message, details);
    this.body = body;
  }
}

/** Refusals that have nothing to do with what was asked; the same request may pass later. */
const PASSING_STATUSES = [401, 408, 429];

/** Whether the server took offence at this one request, and the next may pass. */
export function isRefusal(error: unknown): error is ClientError {
  return error instanceof ClientError && !PASSING_STATUSES.includes(error.status ?? 0);
}

/** Whether the server knows nothing of what the request was about. */
export function isNotFound(error: unknown) {
  return error instanceof ClientError && error.status === 404;
}

/** The HTTP status of a failure; undefined when no server has answered. */
export function statusOf(error: unknown) {
  const { status } = (error ?? {}) as { status?: unknown };
  return typeof status === "number" && Number.isFinite(status) ? status : undefined;
}

/** For the log, which tells the status too. */
export function messageWithStatus(error: unknown) {
  const status = statusOf(error);
  return status === undefined ? errorMessage(error) : `HTTP ${status} ${errorMessage(error)}`;
}

/** What the server said about a request that failed, else how it failed. */
export function refusalReason(error: unknown) {
  const { body } = error as { body?: unknown };
  return typeof body === "string" && body ? body : errorMessage(error);
}
