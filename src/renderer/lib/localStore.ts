/** Reads a value that the windows keep on this computer: null when there is none, undefined when the store is unreadable. */
export function readLocalValue(key: string) {
  try {
    return localStorage.getItem(key);
  } catch {
    return undefined;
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

/** Removes what was kept for one group: its name is the second part of such keys. */
export const removeLocalValuesOf = (group: string) => removeWhere((key) => key.split(":")[1] === group);

/** Removes the unfinished texts that belong to a row: its number, with which their keys end, may mean another one now. */
export const removeDraftsOfRows = () => removeWhere((key) => /^\w+-draft:.*\d$/.test(key));

function removeWhere(isMeant: (key: string) => boolean) {
  try {
    for (const key of Object.keys(localStorage).filter(isMeant)) localStorage.removeItem(key);
  } catch {
    // As above.
  }
}
