/** What a failure says to the user. */
export function errorText(error: unknown) {
  return error instanceof Error ? error.message : String(error);
}
