/*
 * Turns a push event into speech: it parses the body, reads the current settings, builds the
 * sentence and gives it to the player. An unusable body, a conference in progress, a switched-off
 * voice or a failure ends it in silence.
 */
import type { PushEvent } from "../../../shell/bridge/channels.ts";
import { parsePushPayload } from "../../domain/utils/parsePushPayload.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { isDictating } from "../voice/Recording.ts";
import { ttsPlayer } from "../voice/TtsPlayer.ts";
import { buildPushAnnouncement } from "./buildPushAnnouncement.ts";
import { isLookedAt } from "./pushUiContext.ts";

/** Says a notification aloud, if the user wants that and nothing else is being read. */
export async function announcePush({ body, subject, isInConference }: PushEvent) {
  try {
    const payload = parsePushPayload(body);
    if (!payload || isInConference) return;
    const switches = await callDomain("push.getPrefs");
    if (!switches.pushVoiceEnabled || isLookedAt(payload)) return;
    const groupNames = payload.group === null ? new Map<string, string>() : await readGroupNames();
    const text = buildPushAnnouncement(switches, payload, groupNames, subject ?? "");
    // Asked last, because reading or dictation may have begun during the awaits above.
    if (ttsPlayer.isActive() || isDictating()) return;
    await ttsPlayer.speak(text, { voiceId: switches.pushVoiceId ?? undefined });
  } catch {
    // The card and the history tell of it, too.
  }
}

async function readGroupNames() {
  // A failed read yields an empty map, so the group is announced by its short name and the rest is
  // still said.
  const { groups } = await callDomain("authStatus").catch(() => ({ groups: [] }));
  return new Map(groups.map(({ short_name, display_name }) => [short_name, display_name]));
}
