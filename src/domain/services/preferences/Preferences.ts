export type BackupMeta = {
  uri: string;
  created_at: number;
  type: "manual" | "pre_update" | "post_install" | "post_install_reinstall";
  fileName?: string;
  from_version?: string | null;
  to_version?: string | null;
};

/** Who hears of a conference that he started himself: the narrowest choice made holds. */
export type ConferenceSelfPush = {
  app: boolean;
  groups: Record<string, boolean>;
  conferences: Record<string, boolean>;
};

/** What a computer has agreed with the gateway of notifications, and the last of them that came. */
export type PushRegistration = Pick<
  Preferences,
  "pushOwnTopic" | "pushSyncedGroups" | "pushLastSyncedEndpoint" | "pushLastMsgId"
>;

/** Times are milliseconds since 1970. */
export type Preferences = {
  defaultScreenMode: "ecosystem" | "dialer";
  onboardingCompleted: boolean;
  includeCredsInBackup: boolean;
  onboardingInProgress: boolean;
  lastBackupAt: number | null;
  lastBackupMeta: BackupMeta | null;
  lastRestoreAt: number | null;
  callLogPriorityEnabled: boolean;

  activeGroupId: string | null;
  /** Groups of which the windows have yet to forget what the user before was writing. */
  replacedUsersOf: string[];
  multiGroupV2Migrated: boolean;
  displayNamesRefreshed: boolean;
  activeUserIsAdmin: boolean;

  themeMode: "system" | "light" | "dark";
  themePreferenceSet: boolean;

  updateHostOverride: string | null;
  autoCheckUpdates: boolean;
  autoDownloadUpdates: boolean;
  wifiOnlyDownloads: boolean;
  lastSeenVersionCode: number | null;
  downloadMode: "auto" | "notify" | "manual";
  installMode: "auto" | "ask" | "never";
  downloadNetworkPolicy: "wifi_only" | "wifi_and_mobile" | "ask_every_time";
  lastSeenUpdateTime: number | null;

  autoPlayTtsByDialog: Record<string, boolean>;

  pushNotificationsEnabled: boolean;
  pushCategoryChat: boolean;
  pushCategoryDocuments: boolean;
  pushCategoryConferences: boolean;
  pushCategorySharedAccess: boolean;
  pushLastSyncedEndpoint: string | null;
  pushLastSyncedGroup: string | null;
  pushLastSyncedLogin: string | null;
  pushSyncedGroups: string[];
  pushOwnTopic: string | null;
  pushLastMsgId: string | null;
  /** Which computer and home folder these belong to; null in the records of earlier versions. */
  pushPlace: string | null;
  /** Those of other places, from which this home folder was copied. */
  pushOtherPlaces: Record<string, PushRegistration>;
  pushSimpleSound: boolean;
  pushVoiceEnabled: boolean;
  pushVoiceSayTitle: boolean;
  pushVoiceSayType: boolean;
  pushVoiceSayGroup: boolean;
  pushVoiceId: string | null;
  conferenceSelfPush: ConferenceSelfPush;

  desktopUpdateMode: "auto" | "notify" | null;
  desktopUpdateLastCheckAt: number | null;
  desktopUpdateLastCheckVersion: string | null;
  desktopUpdateLastCheckError: string | null;
  desktopUpdateDismissedVersion: string | null;

  // These have no default in the record: whoever reads one knows what its absence means.
  theme?: "light" | "dark" | "system";
  textSize?: "sm" | "md" | "lg";
  ttsVoice?: string;
  ttsSlowHintShown?: boolean;
  desktopUpdateMaxSeenBuild?: number;
};

export const DEFAULTS: Preferences = {
  defaultScreenMode: "ecosystem",
  onboardingCompleted: false,
  includeCredsInBackup: true,
  onboardingInProgress: false,
  lastBackupAt: null,
  lastBackupMeta: null,
  lastRestoreAt: null,
  callLogPriorityEnabled: false,

  activeGroupId: null,
  replacedUsersOf: [],
  multiGroupV2Migrated: false,
  displayNamesRefreshed: false,
  activeUserIsAdmin: false,

  themeMode: "light",
  themePreferenceSet: false,

  updateHostOverride: null,
  autoCheckUpdates: true,
  autoDownloadUpdates: true,
  wifiOnlyDownloads: true,
  lastSeenVersionCode: null,
  downloadMode: "notify",
  installMode: "ask",
  downloadNetworkPolicy: "wifi_only",
  lastSeenUpdateTime: null,

  autoPlayTtsByDialog: {},

  pushNotificationsEnabled: true,
  pushCategoryChat: true,
  pushCategoryDocuments: true,
  pushCategoryConferences: true,
  pushCategorySharedAccess: true,
  pushLastSyncedEndpoint: null,
  pushLastSyncedGroup: null,
  pushLastSyncedLogin: null,
  pushSyncedGroups: [],
  pushOwnTopic: null,
  pushLastMsgId: null,
  pushPlace: null,
  pushOtherPlaces: {},
  pushSimpleSound: true,
  pushVoiceEnabled: false,
  pushVoiceSayTitle: true,
  pushVoiceSayType: true,
  pushVoiceSayGroup: true,
  pushVoiceId: null,
  conferenceSelfPush: { app: false, groups: {}, conferences: {} },

  desktopUpdateMode: null,
  desktopUpdateLastCheckAt: null,
  desktopUpdateLastCheckVersion: null,
  desktopUpdateLastCheckError: null,
  desktopUpdateDismissedVersion: null,
};
