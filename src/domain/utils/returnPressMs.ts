/**
 * The press that leads back to a window is meant for the row that stands there now: whatever is brought for whoever comes
 * back waits this long, so that no row moves under it.
 */
export const RETURN_PRESS_MS = 400;
