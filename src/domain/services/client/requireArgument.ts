import { ClientError } from "../../utils/serviceErrors.ts";

/** Refuses a call as the server would, before anything is sent. */
export function requireArgument(value: unknown, name: string): asserts value {
  if (!value) throw new ClientError(`${name} required`, { status: 400 });
}
