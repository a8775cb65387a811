import * as application from "./applicationCommands.ts";
import * as backups from "./backupCommands.ts";
import { comesLater } from "./comesLater.ts";
import * as groups from "./groupCommands.ts";
import * as profile from "./profileCommands.ts";
import * as users from "./userCommands.ts";

/** Lets a command that reads an object be sent without one. */
function orEmpty<Payload, Answer, Rest extends unknown[]>(
  handler: (payload: Payload, ...rest: Rest) => Answer,
) {
  return (payload?: Payload, ...rest: Rest) => handler(payload || ({} as Payload), ...rest);
}

/** Commands about the application and its connections: they belong to no single group's data. */
const APPLICATION_COMMANDS = {
  listGroups: groups.listGroups,
  connectGroup: orEmpty(groups.connectGroup),
  registerGroup: orEmpty(groups.registerGroup),
  registerInGroup: orEmpty(groups.registerInGroup),
  switchGroup: groups.switchGroup,
  removeGroup: groups.removeGroup,
  loginActive: groups.loginActive,
  authStatus: groups.authStatus,

  "theme.get": application.themeGet,
  "theme.set": orEmpty(application.themeSet),
  "textSize.get": application.textSizeGet,
  "textSize.set": orEmpty(application.textSizeSet),
  "about.get": application.aboutGet,
  "window.setFullscreen": orEmpty(application.windowSetFullscreen),

  "shortcuts.status": application.shortcutsStatus,
  "shortcuts.set": orEmpty(application.shortcutsSet),
  "shortcuts.autostart": orEmpty(application.shortcutsAutostart),

  "backups.list": backups.backupsList,
  "backups.create": backups.backupsCreate,
  "backups.restore": backups.backupsRestore,
  "backups.delete": backups.backupsDelete,
  "backups.preview": backups.backupsPreview,

  "voice.status": comesLater(),
  "voice.resolveEngine": comesLater(),
  "voice.download": comesLater(),
  "voice.cancelDownload": comesLater(),
  "voice.deleteBundle": comesLater(),
  "voice.setVoice": comesLater(),
  "voice.getAutoPlayDialog": comesLater(),
  "voice.setAutoPlayDialog": comesLater(),
  "voice.markSlowHint": comesLater(),
  "voice.readPreview": comesLater(),

  "push.start": comesLater(),
  "push.stop": comesLater(),
  "push.syncNow": comesLater(),
  "push.status": comesLater(),
  "push.setEnabled": comesLater(),
  "push.setCategory": comesLater(),
  "push.getPrefs": comesLater(),
  "push.setConferenceSelfPush": comesLater(),
  "push.setSimpleSound": comesLater(),
  "push.notificationsList": comesLater(),
  "push.notificationsUnread": comesLater<unknown, { count?: number }>(),
  "push.notificationMarkRead": comesLater(),
  "push.notificationsMarkAllRead": comesLater(),
  "push.setVoiceEnabled": comesLater(),
  "push.setVoicePart": comesLater(),
  "push.setVoiceId": comesLater(),
  "push.setUiContext": comesLater(),
  "push.handleIncoming": comesLater(),
  "push.rememberMsgId": comesLater(),
  "push.watchDocument": comesLater(),

  "updates.getState": comesLater<
    unknown,
    { currentVersion?: string; currentBuild?: number | null; channel?: string }
  >(),
  "updates.setMode": comesLater(),
  "updates.checkNow": comesLater(),
  "updates.download": comesLater(),
  "updates.openInstaller": comesLater(),
  "updates.showInFolder": comesLater(),
  "updates.installCommand": comesLater(),
  "updates.installNow": comesLater(),
  "updates.dismiss": comesLater(),
  "updates.evaluate": comesLater(),
  "updates.recordCheck": comesLater(),
  "updates.isCheckDue": comesLater(),
  "updates.isStartupCheckDue": comesLater(),
  "settings.setUpdateHostOverride": comesLater(),
  "settings.getUpdateHostOverride": comesLater(),

  "sync.intervalGet": comesLater<unknown, { intervalSec: number }>(),
  "sync.intervalSet": comesLater<{ intervalSec: number }, { intervalSec: number }>(),
  "docs.countsByGroup": comesLater<{ groups: string[] }, { counts?: Record<string, number> }>(),
};

type LocalRow = { id: number; server_id: number | string | null };
type DocumentRow = LocalRow & { title: string | null; filename: string | null };

export type SyncSnapshot = {
  intervalSec: number;
  lastSyncAt: string | null;
  lastSyncStatus: "ok" | "partial" | "error" | null;
  lastError: string | null;
  log: {
    id: number;
    entity: string;
    direction: string;
    count: number | null;
    status: string;
    error: string | null;
    created_at: string;
  }[];
};

export type SyncCycleResult = {
  ok?: boolean;
  ran?: string[];
  error?: string | null;
  skipped?: "busy" | "no-credentials" | "offline";
};

/** Commands about the data of one group; `dispatch` settles which. */
const GROUP_DATA_COMMANDS = {
  "group.activeUser": () => groups.groupActiveUser(),

  "profile.get": profile.profileGet,
  "profile.update": profile.profileUpdate,
  "profile.changePassword": profile.profileChangePassword,
  "profile.generateApiKey": orEmpty(profile.profileGenerateApiKey),
  "profile.listApiKeys": profile.profileListApiKeys,
  "profile.myFacts": orEmpty(profile.profileMyFacts),
  "profile.deleteFact": orEmpty(profile.profileDeleteFact),

  "users.list": orEmpty(users.usersList),
  "users.get": users.usersGet,
  "users.patch": users.usersPatch,
  "users.toggleActive": users.usersToggleActive,
  "users.toggleAdmin": users.usersToggleAdmin,
  "users.setRole": users.usersSetRole,
  "users.delete": users.usersDelete,
  "users.create": users.usersCreate,
  "users.createLoginLink": orEmpty(users.usersCreateLoginLink),
  "users.revokeLoginLink": orEmpty(users.usersRevokeLoginLink),
  "users.loginLinks": orEmpty(users.usersLoginLinks),
  "roles.list": users.rolesList,

  "backups.checkRecovery": backups.backupsCheckRecovery,

  "chat.send": comesLater(),
  "chat.stop": comesLater(),
  "chat.resumePaused": comesLater(),
  "chat.cancelPaused": comesLater(),
  "chat.resumeActiveJob": comesLater(),
  "chat.isBusy": comesLater(),
  "chat.getDialogs": comesLater<unknown, LocalRow[]>(),
  "chat.dialogsSyncedState": comesLater(),
  "chat.startupPull": comesLater(),
  "chat.currentUserId": comesLater(),
  "chat.getMessages": comesLater(),
  "chat.createDialog": comesLater<unknown, number>(),
  "chat.deleteDialog": comesLater(),
  "chat.suggestDocuments": comesLater(),
  "chat.searchTags": comesLater(),
  "chat.resolveTags": comesLater(),
  "chat.getFragments": comesLater(),
  "chat.getDocumentChunks": comesLater(),
  "chat.updateAccessLevel": comesLater(),
  "chat.generateShareLink": comesLater(),
  "chat.buildShareUrl": comesLater(),
  "chat.dialogViewers": comesLater(),
  "chat.addDialogViewer": comesLater(),
  "chat.removeDialogViewer": comesLater(),
  "chat.searchUsers": comesLater(),
  "chat.editMessage": comesLater(),
  "chat.getTrace": comesLater(),

  "graph.search": comesLater(),
  "graph.tools": comesLater(),
  "graph.info": comesLater(),

  "tags.list": comesLater(),
  "tags.parents": comesLater(),
  "tags.save": comesLater(),
  "tags.delete": comesLater(),
  "tags.sync": comesLater(),
  "articles.list": comesLater(),
  "articles.get": comesLater(),
  "articles.save": comesLater(),
  "articles.delete": comesLater(),
  "sync.runAllQuiet": comesLater<unknown, SyncCycleResult>(),
  "sync.settingsGet": comesLater<unknown, SyncSnapshot>(),
  "sync.now": comesLater<unknown, SyncSnapshot & { result: SyncCycleResult }>(),

  "docs.list": comesLater<unknown, { items?: DocumentRow[] }>(),
  "docs.tagDocumentIds": comesLater(),
  "docs.suggest": comesLater(),
  "docs.get": comesLater(),
  "docs.textContent": comesLater(),
  "docs.transcriptSource": comesLater(),
  "docs.update": comesLater(),
  "docs.delete": comesLater(),
  "docs.uploadFiles": comesLater(),
  "docs.suggestNames": comesLater(),
  "docs.previewMerge": comesLater(),
  "docs.ocrPdfPage": comesLater(),
  "docs.rotatePageOcr": comesLater(),
  "docs.readFileBase64": comesLater(),
  "docs.uploadMerged": comesLater(),
  "docs.scanSource": comesLater(),
  "docs.replacePreview": comesLater(),
  "docs.replaceFile": comesLater(),
  "docs.editPagesPreview": comesLater(),
  "docs.replaceFilePages": comesLater(),
  "docs.saveMergeDraft": comesLater(),
  "docs.loadMergeDraft": comesLater(),
  "docs.clearMergeDraft": comesLater(),
  "docs.uploadsState": comesLater(),
  "docs.retryFailedUploads": comesLater(),
  "docs.updateUploadTitle": comesLater(),
  "docs.deleteUpload": comesLater(),
  "docs.buildWebUrl": comesLater(),
  "docs.downloadFile": comesLater(),
  "docs.reprocess": comesLater(),
  "docs.cancelProcessing": comesLater(),
  "docs.cancelProcessingMany": comesLater(),
  "docs.trace": comesLater(),
  "docs.exportStart": comesLater(),
  "docs.exportStatus": comesLater(),
  "docs.exportDownload": comesLater(),
  "docs.importPreview": comesLater(),
  "docs.importArchive": comesLater(),
  "docs.fastReprocess": comesLater(),
  "docs.autoTag": comesLater(),
  "docs.versions": comesLater(),
  "docs.versionDiff": comesLater(),
  "docs.versionDownload": comesLater(),
  "docs.versionText": comesLater(),
  "docs.versionRestore": comesLater(),
  "docs.undoEdits": comesLater(),
  "docs.versionDelete": comesLater(),
  "mydocs.list": comesLater(),
  "feed.list": comesLater(),

  "conf.list": comesLater<{ refresh?: boolean }, LocalRow[]>(),
  "conf.get": comesLater(),
  "conf.save": comesLater(),
  "conf.delete": comesLater(),
  "conf.join": comesLater(),
  "conf.end": comesLater(),
  "conf.pullQuiet": comesLater(),
  "conf.syncRecordings": comesLater(),
  "conf.bbbServers": comesLater(),
  "conf.regenLink": comesLater(),
  "conf.recordingPublish": comesLater(),
  "conf.recordingDelete": comesLater(),
  "conf.transcribeRecording": comesLater(),
  "conf.transcribeAll": comesLater(),
  "conf.refreshRecordings": comesLater(),
  "conf.documentWebUrl": comesLater(),
  "conf.memberAdd": comesLater(),
  "conf.memberRemove": comesLater(),
  "conf.import": comesLater(),
  "conf.linkInfo": comesLater(),
  "conf.linkJoin": comesLater(),
  "conf.linkClaim": comesLater(),
  "conf.front": comesLater(),
  "conf.frontJoin": comesLater(),
};

/** Every command that a window can send on `domain:call`, but the eight speech commands of the main process. */
export const COMMANDS = { ...APPLICATION_COMMANDS, ...GROUP_DATA_COMMANDS };

export type CommandName = keyof typeof COMMANDS;

export function isGroupDataCommand(command: string) {
  return Object.hasOwn(GROUP_DATA_COMMANDS, command);
}
