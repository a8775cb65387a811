type Key = Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">;

/** Whether the key press reloads the active tab: F5, Ctrl+R or Cmd+R, in every keyboard layout. */
export function isReloadKey({ key, code, ctrlKey, metaKey, altKey, shiftKey }: Key) {
  if (key === "F5") return true;
  // A Russian layout has no Latin letter on this key; a layout that has another one there means that letter.
  const isR = key.toLowerCase() === "r" || (code === "KeyR" && !/^[a-z]$/i.test(key));
  return isR && (metaKey || (ctrlKey && !altKey && !shiftKey));
}
