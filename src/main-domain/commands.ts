/*
 * Merges the handler maps of the neighbouring modules into one table from command name to handler,
 * and derives from it the types that a call is checked against. The maps pass through two
 * intermediate tables, one for the application as a whole and one for the data of a group, and the
 * second is also what `isAboutGroupData` looks into. The two predicates take any string, so they
 * can be asked before a name is known to be a command. Names have to be unique across all maps: of
 * two equal ones only the handler spread last would stay.
 */
import { APPLICATION_COMMANDS } from "./applicationCommands.ts";
import { ARCHIVE_COMMANDS } from "./archiveCommands.ts";
import { ARTICLE_COMMANDS } from "./articleCommands.ts";
import { BACKUP_COMMANDS } from "./backupCommands.ts";
import { CHAT_COMMANDS } from "./chatCommands.ts";
import { CONFERENCE_ACCESS_COMMANDS } from "./conferenceAccessCommands.ts";
import { CONFERENCE_COMMANDS } from "./conferenceCommands.ts";
import { CONFERENCE_LINK_COMMANDS } from "./conferenceLinkCommands.ts";
import { CONFERENCE_RECORDING_COMMANDS } from "./conferenceRecordingCommands.ts";
import { DIALOG_ACCESS_COMMANDS } from "./dialogAccessCommands.ts";
import { DIALOG_COMMANDS } from "./dialogCommands.ts";
import { DOCUMENT_COMMANDS } from "./documentCommands.ts";
import { DOCUMENT_COUNT_COMMANDS, DOCUMENT_LIST_COMMANDS } from "./documentListCommands.ts";
import { DOWNLOAD_COMMANDS } from "./downloadCommands.ts";
import { FEED_COMMANDS } from "./feedCommands.ts";
import { GRAPH_COMMANDS } from "./graphCommands.ts";
import { GROUP_COMMANDS } from "./groupCommands.ts";
import { MERGE_COMMANDS } from "./mergeCommands.ts";
import { PAGE_COMMANDS } from "./pageCommands.ts";
import { PROFILE_COMMANDS } from "./profileCommands.ts";
import { PUSH_COMMANDS, PUSH_GROUP_COMMANDS } from "./pushCommands.ts";
import { QUESTION_COMMANDS } from "./questionCommands.ts";
import { SYNC_COMMANDS, SYNC_INTERVAL_COMMANDS } from "./syncCommands.ts";
import { TAG_COMMANDS } from "./tagCommands.ts";
import { UPDATE_COMMANDS } from "./updateCommands.ts";
import { UPLOAD_COMMANDS } from "./uploadCommands.ts";
import { USER_COMMANDS } from "./userCommands.ts";
import { VERSION_COMMANDS } from "./versionCommands.ts";
import { DIALOG_VOICE_COMMANDS, VOICE_COMMANDS } from "./voiceCommands.ts";

/** Commands about the application and its connections: they belong to no single group's data. */
const APPLICATION_WIDE = {
  ...APPLICATION_COMMANDS,
  ...GROUP_COMMANDS,
  ...BACKUP_COMMANDS,
  ...SYNC_INTERVAL_COMMANDS,
  ...DOCUMENT_COUNT_COMMANDS,
  ...VOICE_COMMANDS,
  ...PUSH_COMMANDS,
  ...UPDATE_COMMANDS,
};

/** Commands about the data of one group; `dispatch` settles which. */
const GROUP_DATA = {
  ...PROFILE_COMMANDS,
  ...USER_COMMANDS,
  ...SYNC_COMMANDS,
  ...TAG_COMMANDS,
  ...ARTICLE_COMMANDS,
  ...FEED_COMMANDS,
  ...DOCUMENT_LIST_COMMANDS,
  ...DOCUMENT_COMMANDS,
  ...UPLOAD_COMMANDS,
  ...MERGE_COMMANDS,
  ...PAGE_COMMANDS,
  ...DOWNLOAD_COMMANDS,
  ...VERSION_COMMANDS,
  ...ARCHIVE_COMMANDS,
  ...DIALOG_COMMANDS,
  ...DIALOG_ACCESS_COMMANDS,
  ...QUESTION_COMMANDS,
  ...CHAT_COMMANDS,
  ...DIALOG_VOICE_COMMANDS,
  ...GRAPH_COMMANDS,
  ...CONFERENCE_COMMANDS,
  ...CONFERENCE_ACCESS_COMMANDS,
  ...CONFERENCE_RECORDING_COMMANDS,
  ...CONFERENCE_LINK_COMMANDS,
  ...PUSH_GROUP_COMMANDS,
};

/** Every command that a window can send on `domain:call`, but the eight speech commands of the main process. */
export const COMMANDS = { ...APPLICATION_WIDE, ...GROUP_DATA };

/**
 * Follows the table by itself. `satisfies CommandName[]` below relies on it: a renamed or mistyped
 * command in that list fails the type check.
 */
export type CommandName = keyof typeof COMMANDS;

/**
 * A handler without parameters gets a record that can hold no entries, any other the type of its
 * first parameter: `chat.getTrace` gives `{ traceId: string }`. `never[]` lets handlers with any
 * parameters match the constraint.
 */
type Payload<Handler extends (...args: never[]) => unknown> =
  Parameters<Handler> extends [] ? Record<string, never> : Parameters<Handler>[0];

/** What follows a command's name in a call: it may be left out only where the handler needs nothing of it. */
export type PayloadArguments<Handler extends (...args: never[]) => unknown> =
  Record<never, never> extends Payload<Handler> ? [payload?: Payload<Handler>] : [payload: Payload<Handler>];

/** These answer at once, also while the databases are still being opened. */
const WITHOUT_START: readonly string[] = [
  "window.setFullscreen",
  "sync.intervalGet",
  "sync.intervalSet",
  "push.setUiContext",
  "push.handleIncoming",
  "push.rememberMsgId",
  "chat.send",
  "chat.stop",
  "chat.resumePaused",
  "chat.cancelPaused",
  "chat.resumeActiveJob",
  "chat.isBusy",
  "chat.getTrace",
  "docs.tagDocumentIds",
  "docs.readFileBase64",
  "docs.saveMergeDraft",
  "docs.loadMergeDraft",
  "docs.clearMergeDraft",
] satisfies CommandName[];

/**
 * Only listed names are exempt, so a new command waits for the start until it is entered above,
 * and so does an unknown name. `chat.send` gives false, `chat.getMessages` true.
 */
export const needsStart = (command: string) => !WITHOUT_START.includes(command);

/**
 * `hasOwn` rather than `in`, so that an inherited name such as `toString` is not taken for a
 * command. Unknown names give false, like the application-wide ones.
 */
export const isAboutGroupData = (command: string) => Object.hasOwn(GROUP_DATA, command);
