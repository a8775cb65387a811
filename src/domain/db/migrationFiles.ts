/*
 * Sorts the migrations into those of the shared database alone and those of a group database, and
 * joins both for the shared one. MigrationService.apply puts them in order by version, so the
 * order within a list has no effect, although the joined list is not ascending. Versions must be
 * unique across both lists, since schema_version has the version as its primary key. A new
 * migration needs a number above all present ones: apply compares with the highest version a
 * database has seen and passes over anything lower.
 */
import type { Migration } from "./MigrationService.ts";
import { initial } from "./migrations/001_initial.ts";
import { phase1aTags } from "./migrations/002_phase1a_tags.ts";
import { phase1bArticles } from "./migrations/003_phase1b_articles.ts";
import { phase1cConferences } from "./migrations/004_phase1c_conferences.ts";
import { phase2Documents } from "./migrations/005_phase2_documents.ts";
import { phase2Emails } from "./migrations/006_phase2_emails.ts";
import { phase2DialogsMessages } from "./migrations/007_phase2_dialogs_messages.ts";
import { phase2DialogModeConstraintDrop } from "./migrations/008_phase2_dialog_mode_constraint_drop.ts";
import { messagesTraceId } from "./migrations/009_messages_trace_id.ts";
import { messagesDedupCleanup } from "./migrations/010_messages_dedup_cleanup.ts";
import { sharedStaleGroupCleanup } from "./migrations/011_shared_stale_group_cleanup.ts";
import { messagesSources } from "./migrations/012_messages_sources.ts";
import { phaseCredsPrefsMirror } from "./migrations/013_phase_creds_prefs_mirror.ts";
import { documentScans } from "./migrations/014_document_scans.ts";
import { scanSessions } from "./migrations/015_scan_sessions.ts";
import { messagesStats } from "./migrations/016_messages_stats.ts";
import { documentDownloads } from "./migrations/017_document_downloads.ts";
import { pushNotifications } from "./migrations/018_push_notifications.ts";
import { conferenceGuestLinks } from "./migrations/019_conference_guest_links.ts";
import { messagesEdited } from "./migrations/020_messages_edited.ts";
import { conferenceExtendedFields } from "./migrations/021_conference_extended_fields.ts";
import { conferenceRecordingAlwaysOn } from "./migrations/022_conference_recording_always_on.ts";
import { conferenceNotifyOnStart } from "./migrations/023_conference_notify_on_start.ts";
import { conferenceRecordingTranscript } from "./migrations/024_conference_recording_transcript.ts";

/** What only the shared database has. */
export const SHARED_MIGRATIONS: Migration[] = [
  initial,
  sharedStaleGroupCleanup,
  phaseCredsPrefsMirror,
  pushNotifications,
];

/**
 * A group database starts at version 2 and has gaps where the shared list holds the number, which
 * is harmless because only the maximum is compared. A migration added here reaches the shared
 * database too, through MIGRATIONS.
 */
export const GROUP_MIGRATIONS: Migration[] = [
  phase1aTags,
  phase1bArticles,
  phase1cConferences,
  phase2Documents,
  phase2Emails,
  phase2DialogsMessages,
  phase2DialogModeConstraintDrop,
  messagesTraceId,
  messagesDedupCleanup,
  messagesSources,
  documentScans,
  scanSessions,
  messagesStats,
  documentDownloads,
  conferenceGuestLinks,
  messagesEdited,
  conferenceExtendedFields,
  conferenceRecordingAlwaysOn,
  conferenceNotifyOnStart,
  conferenceRecordingTranscript,
];

/** The shared database also keeps the data of the default group. */
export const MIGRATIONS: Migration[] = [...SHARED_MIGRATIONS, ...GROUP_MIGRATIONS];
