import { accessorsOf, isNotFalse, oneOf, orNull } from "./accessorsOf.ts";
import { type ConferenceSelfPush, DEFAULTS, type Preferences, type PushRegistration } from "./Preferences.ts";
import type { PreferencesRecord } from "./PreferencesRecord.ts";

type SelfPushLevel = {
  level?: string;
  /** The short name of a group, or the local id of a conference in `group`. */
  key?: string | number;
  group?: string | null;
  enabled?: unknown;
};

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
    setConferenceSelfPushLevel: ({ level, key = "", group = null, enabled }: SelfPushLevel = {}) =>
      record.change(({ conferenceSelfPush }) => {
        const choices = { ...structuredClone(DEFAULTS.conferenceSelfPush), ...conferenceSelfPush };
        if (level === "app") return { conferenceSelfPush: { ...choices, app: enabled === true } };
        const entries = level === "group" ? "groups" : level === "conference" ? "conferences" : null;
        if (!entries) return null;
        const ownKey = level === "conference" ? conferenceKey(group, key) : key;
        const { [ownKey]: _, ...others } = choices[entries] ?? {};
        // What an older version has stored without the group would otherwise come back into force.
        if (enabled == null) delete others[key];
        else others[ownKey] = enabled === true;
        return { conferenceSelfPush: { ...choices, [entries]: others } };
      }),

    /**
     * Everything that decides how a notification is shown and spoken, from one read. The choices for single
     * conferences are those of the group, under their local ids.
     */
    async getPushSnapshot(group: string | null = null) {
      const stored = await record.load();
      const selfPush: ConferenceSelfPush = { ...DEFAULTS.conferenceSelfPush, ...stored.conferenceSelfPush };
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
        conferenceSelfPush: { ...selfPush, conferences: choicesIn(group, selfPush.conferences) },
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

    /** Puts aside what belongs to another place, for whoever comes back there, and takes out what this one had. */
    enterPushPlace: (place: string) =>
      record.change(({ pushPlace, pushOtherPlaces, ...present }) => {
        if (pushPlace === place) return null;
        const { [place]: own = registrationIn(DEFAULTS), ...others } = pushOtherPlaces;
        if (pushPlace) others[pushPlace] = registrationIn(present);
        const single = { pushLastSyncedGroup: null, pushLastSyncedLogin: null };
        return { ...own, ...single, pushPlace: place, pushOtherPlaces: others };
      }),
  };
}

const registrationIn = ({
  pushOwnTopic,
  pushSyncedGroups,
  pushLastSyncedEndpoint,
  pushLastMsgId,
}: PushRegistration): PushRegistration => ({
  pushOwnTopic,
  pushSyncedGroups,
  pushLastSyncedEndpoint,
  pushLastMsgId,
});

/**
 * What this computer has agreed with the gateway since it was set up. A backup no longer knows what is registered there,
 * and what is not known would never be taken back.
 */
export function pushRegistration(present: Preferences): Partial<Preferences> {
  const { pushOwnTopic, pushPlace, pushOtherPlaces } = present;
  return pushOwnTopic ? { ...registrationIn(present), pushPlace, pushOtherPlaces } : {};
}

/** Conferences of different groups bear the same numbers. */
const conferenceKey = (group: string | null, id: string | number) => (group ? `${group}|${id}` : String(id));

/** A choice without a group is that of an older version: it counts where the group has none of its own. */
function choicesIn(group: string | null, choices: Record<string, boolean>) {
  const start = conferenceKey(group, "");
  const own = Object.entries(choices).filter(([key]) => key.startsWith(start));
  const old = Object.entries(choices).filter(([key]) => !key.includes("|"));
  return Object.fromEntries([...old, ...own.map(([key, choice]) => [key.slice(start.length), choice])]);
}

function listOrEmpty(keys: string[] | null) {
  return Array.isArray(keys) ? keys : [];
}
