/** Reads a value that the windows keep on this computer: null when there is none, undefined when the store is unreadable. */
export function readLocalValue(key: string) {
  try {
    return localStorage.getItem(key);
  } catch {
    return undefined;
  }
}

export function localKeys() {
  try {
    return Object.keys(localStorage);
  } catch {
    return [];
  }
}

/** Keeps a value for all windows. What cannot be written is merely forgotten. */
export function writeLocalValue(key: string, value: string) {
  try {
    localStorage.setItem(key, value);
  } catch {
    // Only conveniences are kept here, so the screen goes on without them.
  }
}

export function removeLocalValue(key: string) {
  try {
    localStorage.removeItem(key);
  } catch {
    // As above.
  }
}
