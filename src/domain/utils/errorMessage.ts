/**
 * Takes the message of an Error; anything else goes through String(), so null gives "null".
 */
export function errorMessage(error: unknown) {
  return error instanceof Error ? error.message : String(error);
}
