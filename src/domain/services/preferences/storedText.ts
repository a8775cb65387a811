import type { SecureStore } from "../../../platform/SecureStore.ts";

/**
 * Reads the text of one key, null when there is none. A record that cannot be decrypted here counts as none:
 * it must not stop every command that needs a setting. The log tells of it once.
 */
export function storedText(secureStore: SecureStore, key: string, owner: string) {
  let hasWarned = false;
  return async (): Promise<string | null> => {
    try {
      const value = await secureStore.getItemAsync(key);
      return typeof value === "string" ? value : null;
    } catch (error) {
      if (!hasWarned) console.warn(`[${owner}] The stored record cannot be decrypted:`, error);
      hasWarned = true;
      return null;
    }
  };
}
