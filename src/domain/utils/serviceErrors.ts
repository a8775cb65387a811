type Details = { status?: number; cause?: unknown };

class ServiceError extends Error {
  /** The HTTP status, where the server gave one. */
  readonly status: number | undefined;

  constructor(message: string, { status, cause }: Details = {}) {
    super(message, cause === undefined ? undefined : { cause });
    this.status = status;
  }
}

/** Credentials are missing or were refused. */
export class AuthError extends ServiceError {
  override readonly name = "AuthError";
}

/** The server was not reached, or did not answer in time. */
export class NetworkError extends ServiceError {
  override readonly name = "NetworkError";
}

/** The server failed. */
export class ServerError extends ServiceError {
  override readonly name = "ServerError";
}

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
