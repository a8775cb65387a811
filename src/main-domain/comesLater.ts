/** Holds the place of a command whose part of the application is not built yet. */
export function comesLater<Payload = unknown, Answer = unknown>() {
  return async (_payload: Payload): Promise<Answer> => {
    const error = new Error("Эта функция ещё не готова — она появится в одном из следующих обновлений");
    // A screen can tell it from a failure.
    error.name = "ComesLaterError";
    throw error;
  };
}
