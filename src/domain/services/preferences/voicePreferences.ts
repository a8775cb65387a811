import { accessorsOf, isTrue } from "./accessorsOf.ts";
import type { PreferencesRecord } from "./PreferencesRecord.ts";

type DialogId = string | number | null | undefined;

const DEFAULT_VOICE = "sveta";

export function voicePreferences(record: PreferencesRecord) {
  const { get, set } = accessorsOf(record);
  return {
    getTtsVoice: get("ttsVoice", (voice) => voice || DEFAULT_VOICE),
    setTtsVoice: set("ttsVoice", (voice: unknown) => (voice ? String(voice) : DEFAULT_VOICE)),
    getTtsSlowHintShown: get("ttsSlowHintShown", isTrue),
    setTtsSlowHintShown: set("ttsSlowHintShown", Boolean),

    async getAutoPlayTtsForDialog(dialogId: DialogId) {
      if (!dialogId) return false;
      const { autoPlayTtsByDialog } = await record.load();
      return autoPlayTtsByDialog?.[dialogId] === true;
    },

    setAutoPlayTtsForDialog: (dialogId: DialogId, enabled: unknown) =>
      record.change(({ autoPlayTtsByDialog }) => {
        if (!dialogId) return null;
        const { [dialogId]: _, ...others } = autoPlayTtsByDialog ?? {};
        return { autoPlayTtsByDialog: enabled ? { ...others, [dialogId]: true } : others };
      }),
  };
}
