/*
 * Creates the services that the commands share and connects them with one another. The databases
 * and the credentials come first, then the sync services with their repositories, and on these
 * build push, uploads, the sync engine and chat. What isn't available at load time, such as the
 * host or an open database, is handed over as a function and asked for on use. After a sync,
 * `onSynced` passes the names of what ran to the windows as list events.
 */
import { homedir, hostname } from "node:os";
import { join } from "node:path";
import { Database } from "../domain/db/Database.ts";
import { DatabaseGate } from "../domain/db/DatabaseGate.ts";
import { CredentialsMirrorRepository } from "../domain/repositories/CredentialsMirrorRepository.ts";
import { CredentialsCrypto } from "../domain/repositories/credentialsCrypto.ts";
import { DocumentDownloadRepository } from "../domain/repositories/DocumentDownloadRepository.ts";
import { createBackupServices } from "../domain/services/backup/createBackupServices.ts";
import { createChatServices } from "../domain/services/chat/createChatServices.ts";
import { ContactBook } from "../domain/services/database/ContactBook.ts";
import { DatabaseService } from "../domain/services/database/DatabaseService.ts";
import { SharedDatabase } from "../domain/services/database/SharedDatabase.ts";
import { createUploadServices } from "../domain/services/documents/createUploadServices.ts";
import { DocumentTitleProps } from "../domain/services/documents/DocumentTitleProps.ts";
import { FileTitles } from "../domain/services/documents/FileTitles.ts";
import { MergePages } from "../domain/services/documents/MergePages.ts";
import { PagePreviews } from "../domain/services/documents/PagePreviews.ts";
import { WorkingCopies } from "../domain/services/documents/WorkingCopies.ts";
import { createGroupServices } from "../domain/services/groups/createGroupServices.ts";
import { InstallInfoService } from "../domain/services/InstallInfoService.ts";
import { DesktopOcrService } from "../domain/services/ocr/DesktopOcrService.ts";
import { Pictures } from "../domain/services/ocr/Pictures.ts";
import { PdfWriter } from "../domain/services/pdf/PdfWriter.ts";
import { createPreferencesService } from "../domain/services/preferences/PreferencesService.ts";
import { createPushServices } from "../domain/services/push/createPushServices.ts";
import { createSyncServices } from "../domain/services/sync/createSyncServices.ts";
import { SyncEngine } from "../domain/services/sync/SyncEngine.ts";
import { TextLayers } from "../domain/services/textLayer/TextLayers.ts";
import { DesktopUpdateService } from "../domain/services/updates/DesktopUpdateService.ts";
import { VoiceBundleStorage } from "../domain/services/voice/VoiceBundleStorage.ts";
import { VoiceDownloadManager } from "../domain/services/voice/VoiceDownloadManager.ts";
import { ZipArchives } from "../domain/services/zip/ZipArchives.ts";
import type { ListEvent } from "../domain/utils/bridgeEvents.ts";
import { APP_SECRET, PUSH_ADDRESS } from "../domain/utils/settings.ts";
import { validateUpdateHost } from "../domain/utils/updateHostGuard.ts";
import { FileSystem } from "../platform/FileSystem.ts";
import type { Host } from "../platform/Host.ts";
import { resourcesBase } from "../platform/resourcesBase.ts";
import { SecureStore } from "../platform/SecureStore.ts";
import { SQLite } from "../platform/SQLite.ts";
import { noteListRead } from "./backgroundPull.ts";
import { endOfflineCooldown } from "./offlineCooldown.ts";
import {
  announceDamage,
  announceGroupsChanged,
  announceRestoredData,
  emitChatEvent,
  emitVoiceEvent,
  isRoomOpen,
  pushTransport,
  tellUser,
} from "./sinks.ts";

// Every service and repository of the domain layer is created here, once, when the layer is loaded. Each gets what it
// needs from the lines above it; a subject with several parts has a builder beside them. Creating one opens no
// database, starts no timer and sends no request.

let installedHost: Host | null = null;

/** The main process calls this right after loading the domain layer. */
export function installHost(host: Host) {
  // A later call replaces the host, and the functions handed to the services find the new one,
  // since they go through `host()`.
  installedHost = host;
}

/**
 * Throws until `installHost` has run. Code that runs while this module loads must therefore not
 * call it directly, but wrap it in a function as the services below do.
 */
export function host() {
  if (!installedHost) throw new Error("The desktop shell has not been installed into the domain layer");
  return installedHost;
}

/**
 * Undefined when the variable isn't set. Files and secure store get the same value, so they move
 * together.
 */
const dataFolder = process.env.KORVAN_DATA_DIR;

export const files = new FileSystem({ dataFolder });
/**
 * The encryption belongs to the host, which isn't installed yet when this line runs.
 */
export const secureStore = new SecureStore({ dataFolder, encryption: () => host().encryption });
const installInfo = new InstallInfoService({ secureStore });

const sqlite = new SQLite({ folder: process.env.KORVAN_DB_DIR });
/**
 * `Database`, `SharedDatabase` and `DatabaseService` must hold this same gate; with one of their
 * own they would not be coordinated through it.
 */
const gate = new DatabaseGate();
export const databases = new Database({ sqlite, gate });
const shared = new SharedDatabase({ files, databases, gate });

/**
 * Goes through `shared` because `database` can't exist yet: that one needs `groupCredentials`,
 * which in turn are built with this mirror.
 */
const credentialsMirror = new CredentialsMirrorRepository({
  openSharedDb: () => shared.open(),
  crypto: new CredentialsCrypto({ secret: APP_SECRET, getInstallId: () => installInfo.getInstallId() }),
  compactSharedDb: () => databases.compactShared(),
});
/**
 * Takes the mirror besides the secure store, so it has to be created after the mirror and before
 * the group services, which take both.
 */
export const preferences = createPreferencesService({ secureStore, mirror: credentialsMirror });

export const desktopUpdates = new DesktopUpdateService({ preferences });

export const { groupCredentials, savrionCredentials, savrionClient, groupManager } = createGroupServices({
  files,
  secureStore,
  databases,
  credentialsMirror,
  preferences,
  onUserChange: announceGroupsChanged,
});
export const database = new DatabaseService({ shared, databases, gate, groupCredentials });

export const { backupFolder, backups, backupPreview, backupRestore, dailyBackup, damageNews, lostGroups } =
  createBackupServices({
    files,
    secureStore,
    sqlite,
    database,
    credentialsMirror,
    preferences,
    groupCredentials,
    groupManager,
    // A function, because reading the folder here would call `host()` during loading and throw.
    documentsFolder: () => host().documentsFolder,
    announceDamage,
    announceRestoredData,
  });
export const contactBook = new ContactBook({
  openSharedDb: () => shared.open(),
  // Called on `backups` inside a function, so that the method keeps its `this`.
  createBackup: () => backups.createBackup(),
});

export const {
  syncLog,
  syncMap,
  inheritedLinks,
  tags,
  tagSync,
  articles,
  articleSync,
  documents,
  docTombstones,
  documentSync,
  documentLists,
  conferences,
  conferenceSync,
  dialogs,
  messages,
  dialogSync,
} = createSyncServices({
  // The repositories get no fixed connection: which group's database is meant depends on the call
  // they run in, as when a push message for another group looks up its dialog.
  openDb: () => database.groupDb(),
  client: savrionClient,
  tellUser,
});
/**
 * The address from the environment counts if `validateUpdateHost` accepts it; when that gives null
 * or undefined, `PUSH_ADDRESS` is used. `place` joins computer and home folder, so two accounts on
 * one computer differ: "desk /home/u1" and "desk /home/u2".
 */
export const { notifications, push, incomingPushes } = createPushServices({
  // The shared database and not a group's, as the history covers the notifications of all
  // connected groups.
  openSharedDb: () => database.sharedDb(),
  preferences,
  groupCredentials,
  conferences,
  pushAddress: validateUpdateHost(process.env.KORVAN_PUSH_SERVER) ?? PUSH_ADDRESS,
  place: `${hostname()} ${homedir()}`,
  transport: pushTransport,
  isRoomOpen,
});
/**
 * Without a data folder from the environment, uploads use the document directory of `files`. The
 * `documentFolders` made here are needed again by `workingCopies` below.
 */
export const { documentFolders, uploads, scanSessions, scanRecords, directUploads, uploadsQueue } =
  createUploadServices({
    openDb: () => database.groupDb(),
    client: savrionClient,
    groupCredentials,
    documentSync,
    push,
    dataFolder: dataFolder ?? files.documentDirectory,
    // Unlike `tellOfList` this doesn't call `noteListRead`: an upload has changed something, but
    // no list was read from the server.
    onEvent: () => emitChatEvent("docs-updated", {}),
  });
export const syncEngine = new SyncEngine({
  tagSync,
  otherSyncs: {
    articles: articleSync,
    conferences: conferenceSync,
    dialogs: dialogSync,
    documents: documentSync,
  },
  syncLog,
  groupCredentials,
  savrionCredentials,
  // Open lists show what came.
  onSynced(ran) {
    // A sync in which nothing ran proves no connection, so it leaves the cooldown as it is.
    if (ran.length) endOfflineCooldown();
    // `as const` keeps the names literal, so that `${name}-updated` is checked against
    // `ListEvent`.
    for (const name of ["tags", "articles", "conferences", "dialogs"] as const) {
      if (ran.includes(name)) tellOfList(`${name}-updated`);
    }
    // Apart from the loop because its event is called "docs-updated". After a run of tags and
    // documents, "tags-updated" goes out first and then this one.
    if (ran.includes("documents")) tellOfList("docs-updated");
  },
});

/**
 * Notes the reading before the event goes out, so it is already on record when a window answers
 * the event by asking for its list.
 */
function tellOfList(kind: ListEvent) {
  noteListRead(kind);
  emitChatEvent(kind, { offline: false });
}

export const { activeJobs, dialogTitles, chatFlow } = createChatServices({
  client: savrionClient,
  secureStore,
  dialogs,
  messages,
  emit: emitChatEvent,
});

export const documentDownloads = new DocumentDownloadRepository(() => database.groupDb());

export const textLayers = new TextLayers();
/**
 * Shared by text recognition and pictures, and a function for the same reason as the other uses of
 * the host.
 */
const nativeSwitches = () => host().nativeSwitches();
export const desktopOcr = new DesktopOcrService({
  modelsFolder: join(resourcesBase(), "models", "ppocr"),
  nativeSwitches,
});
/**
 * Uses the same text layers and recognition as `pagePreviews`, so neither is created twice.
 */
export const fileTitles = new FileTitles({ textLayers, desktopOcr });
export const pdfWriter = new PdfWriter();
export const pictures = new Pictures({ nativeSwitches });
export const pagePreviews = new PagePreviews({ textLayers, desktopOcr, pdfWriter, pictures });
export const mergePages = new MergePages({ desktopOcr, pictures });
export const workingCopies = new WorkingCopies(documentFolders);
/**
 * Has to stand above `documentTitleProps` and `voiceBundles`, which both take it while the module
 * loads.
 */
export const zipArchives = new ZipArchives();
export const documentTitleProps = new DocumentTitleProps({ pdfWriter, zipArchives });

/**
 * Here the folder comes from `files`, not from the host as for the backups, so it can be read at
 * once.
 */
export const voiceBundles = new VoiceBundleStorage({
  documentsFolder: files.documentDirectory,
  archives: zipArchives,
});
/**
 * Works on the exported `voiceBundles`, so whoever asks that storage and the downloader deal with
 * the same object.
 */
export const voiceDownloader = new VoiceDownloadManager({ storage: voiceBundles, emit: emitVoiceEvent });
