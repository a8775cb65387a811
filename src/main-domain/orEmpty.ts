/** For a command that reads an object and may be sent without one. */
export function orEmpty<Payload extends object, Answer, Rest extends unknown[]>(
  handler: (payload: Payload, ...rest: Rest) => Answer,
) {
  return (payload: Payload, ...rest: Rest) => handler(payload || ({} as Payload), ...rest);
}
