import { accessorsOf, isNotFalse, oneOf, orNull } from "./accessorsOf.ts";
import { DEFAULTS } from "./Preferences.ts";
import type { PreferencesRecord } from "./PreferencesRecord.ts";

type SelfPushLevel = { level?: string; key?: string | number; enabled?: unknown };

const knownCategory = oneOf(
  ["Chat", "Documents", "Conferences", "SharedAccess"],
  "Неизвестная push-категория: ",
);
const knownPart = oneOf(["SayTitle", "SayType", "SayGroup"], "Неизвестная часть фразы озвучки: ");

export type PushPrefsSnapshot = Awaited<ReturnType<ReturnType<typeof pushPreferences>["getPushSnapshot"]>>;

export function pushPreferences(record: PreferencesRecord) {
  const { get, set } = accessorsOf(record);
  return {
    getPushNotificationsEnabled: get("pushNotificationsEnabled", isNotFalse),
    setPushNotificationsEnabled: set("pushNotificationsEnabled", Boolean),
    setPushSimpleSound: set("pushSimpleSound", Boolean),
    setPushVoiceEnabled: set("pushVoiceEnabled", Boolean),
    setPushVoiceId: set("pushVoiceId", orNull<string>),

    async getPushCategory(category: string) {
      const switches: Record<string, unknown> = await record.load();
      return switches[`pushCategory${category}`] !== false;
    },
    setPushCategory: async (category: string, value: unknown) =>
      record.save({ [`pushCategory${knownCategory(category)}`]: Boolean(value) }),
    setPushVoicePart: async (part: string, value: unknown) =>
      record.save({ [`pushVoice${knownPart(part)}`]: Boolean(value) }),

    /** Makes one choice, for the application, a group or a conference; null takes the choice of a level back. */
    setConferenceSelfPushLevel: ({ level, key = "", enabled }: SelfPushLevel = {}) =>
      record.change(({ conferenceSelfPush }) => {
        const choices = { ...structuredClone(DEFAULTS.conferenceSelfPush), ...conferenceSelfPush };
        if (level === "app") return { conferenceSelfPush: { ...choices, app: enabled === true } };
        const entries = level === "group" ? "groups" : level === "conference" ? "conferences" : null;
        if (!entries) return null;
        const { [key]: _, ...others } = choices[entries] ?? {};
        const chosen = enabled == null ? others : { ...others, [key]: enabled === true };
        return { conferenceSelfPush: { ...choices, [entries]: chosen } };
      }),

    /** Everything that decides how a notification is shown and spoken, from one read. */
    async getPushSnapshot() {
      const stored = await record.load();
      return {
        pushNotificationsEnabled: stored.pushNotificationsEnabled !== false,
        pushCategoryChat: stored.pushCategoryChat !== false,
        pushCategoryDocuments: stored.pushCategoryDocuments !== false,
        pushCategoryConferences: stored.pushCategoryConferences !== false,
        pushCategorySharedAccess: stored.pushCategorySharedAccess !== false,
        pushSimpleSound: stored.pushSimpleSound !== false,
        pushVoiceEnabled: stored.pushVoiceEnabled === true,
        pushVoiceSayTitle: stored.pushVoiceSayTitle !== false,
        pushVoiceSayType: stored.pushVoiceSayType !== false,
        pushVoiceSayGroup: stored.pushVoiceSayGroup !== false,
        pushVoiceId: stored.pushVoiceId || null,
        conferenceSelfPush: stored.conferenceSelfPush || structuredClone(DEFAULTS.conferenceSelfPush),
      };
    },

    // The registration with the push gateway
    getPushLastSyncedEndpoint: get("pushLastSyncedEndpoint", orNull),
    setPushLastSyncedEndpoint: set("pushLastSyncedEndpoint", orNull<string>),
    getPushLastSyncedGroup: get("pushLastSyncedGroup", orNull),
    setPushLastSyncedGroup: set("pushLastSyncedGroup", orNull<string>),
    getPushLastSyncedLogin: get("pushLastSyncedLogin", orNull),
    setPushLastSyncedLogin: set("pushLastSyncedLogin", orNull<string>),
    getPushSyncedGroups: get("pushSyncedGroups", listOrEmpty),
    setPushSyncedGroups: set("pushSyncedGroups", listOrEmpty),
    getPushOwnTopic: get("pushOwnTopic", orNull),
    setPushOwnTopic: set("pushOwnTopic", orNull<string>),
    getPushLastMsgId: get("pushLastMsgId", orNull),
    setPushLastMsgId: set("pushLastMsgId", orNull<string>),
  };
}

function listOrEmpty(keys: string[] | null) {
  return Array.isArray(keys) ? keys : [];
}
