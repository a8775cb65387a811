/** Reads a value that the windows keep on this computer: null when there is none, undefined when the store is unreadable. */
export function readLocal(key: string) {
  try {
    return localStorage.getItem(key);
  } catch {
    return undefined;
  }
}

/** Keeps a value for all windows. What cannot be written is merely forgotten. */
export function writeLocal(key: string, value: string) {
  try {
    localStorage.setItem(key, value);
  } catch {
    // Only conveniences are kept here, so the screen goes on without them.
  }
}

export function removeLocal(key: string) {
  try {
    localStorage.removeItem(key);
  } catch {
    // As above.
  }
}
