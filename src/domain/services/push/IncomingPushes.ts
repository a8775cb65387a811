import type { ConferenceRepository } from "../../repositories/ConferenceRepository.ts";
import type { NotificationRepository, PushMessage } from "../../repositories/NotificationRepository.ts";
import { CATEGORY_PREF_KEYS } from "../../utils/categoryPrefKeys.ts";
import { deeplinkFromPayload } from "../../utils/deeplinkFromPayload.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isPushAboutOpenEntity } from "../../utils/isPushAboutOpenEntity.ts";
import { idsInJson } from "../../utils/listInJson.ts";
import { DEFAULT_TITLE, type NotificationPayload, parsePushPayload } from "../../utils/parsePushPayload.ts";
import { withoutMarksAndGaps } from "../../utils/withoutMarksAndGaps.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import type { PushPrefsSnapshot } from "../preferences/pushPreferences.ts";

/** A card of the system. */
export type NotificationCard = {
  /** Its row in the history; null when it came before. */
  rowId: number | null;
  title: string;
  body: string;
  subText: string | null;
  priority: number;
  deeplinkUrl: string | null;
  silent: boolean;
};

export type PushDecision = {
  /** Null when the message had nothing to say. */
  parsed: NotificationPayload | null;
  /** It is a new row of the history. */
  recorded: boolean;
  /** It could not be recorded, and has to come again. */
  lost: boolean;
} & (
  | { show: false; reason?: "own-conference" | "viewing" }
  | { show: true; subject: string; notification: NotificationCard; id: string | null }
);

/** What a window shows and whether the user looks at it. */
export type PushUiContext = {
  kind: string | null;
  id: string | null;
  focused: boolean;
  group: string | null;
  /** The window's page; null before any has reported. */
  pageId: number | null;
};

type Needs = {
  notifications: NotificationRepository;
  preferences: PreferencesService;
  groupCredentials: GroupCredentialsStore;
  conferences: Pick<ConferenceRepository, "getByServerId">;
  isRoomOpen: (serverId: string, group: string | null) => boolean;
};

/** Records each notification, and decides whether the user is to see a card of it. */
export class IncomingPushes {
  readonly #needs: Needs;
  #uiContext: PushUiContext = { kind: null, id: null, focused: true, group: null, pageId: null };

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** Keeps the newest report; one from a window in the background takes nothing away from the one in front. */
  noteUiContext(context: PushUiContext) {
    const { focused, pageId } = this.#uiContext;
    // Of two windows the one that was left often reports last.
    const isOtherInFront = focused && pageId !== null && pageId !== context.pageId;
    if (context.focused || !isOtherInFront) this.#uiContext = context;
  }

  async handle(message: PushMessage): Promise<PushDecision> {
    const parsed = parsePushPayload(message.body);
    if (!parsed) return { show: false, parsed, recorded: false, lost: false };
    const isViewed = this.#isViewingPushSubject(parsed);
    const { rowId, lost } = await this.#record(message, isViewed);
    const outcome = { parsed, recorded: rowId !== null, lost };

    const { activeGroupId } = await this.#needs.preferences.load();
    // One that names no group concerns the active one.
    const group = parsed.group ?? activeGroupId;
    const switches = await this.#needs.preferences.getPushSnapshot(group);
    const categorySwitch = CATEGORY_PREF_KEYS.get(parsed.category ?? "");
    if (!switches.pushNotificationsEnabled || (categorySwitch && !switches[categorySwitch])) {
      return { ...outcome, show: false };
    }
    if (await this.#isUnwantedOwnConference(parsed, group, switches)) {
      return { ...outcome, show: false, reason: "own-conference" };
    }
    if (isViewed) return { ...outcome, show: false, reason: "viewing" };
    const subject = message.subject?.trim() ?? "";
    const connections = await this.#needs.groupCredentials.list();
    const notification = cardOf(parsed, subject, {
      rowId,
      silent: !switches.pushSimpleSound,
      namesGroup: connections.length > 1,
    });
    return { ...outcome, show: true, subject, notification, id: message.id ?? null };
  }

  async #record(message: PushMessage, isRead: boolean) {
    try {
      const rowId = await this.#needs.notifications.insert({ ...message, isRead });
      await this.#needs.notifications.prune();
      return { rowId, lost: false };
    } catch (error) {
      console.warn("[push] not recorded:", errorMessage(error));
      return { rowId: null, lost: true };
    }
  }

  /** A conference is the user's own when he has made it or has its room open. */
  async #isUnwantedOwnConference(
    payload: NotificationPayload,
    group: string | null,
    { conferenceSelfPush: choices }: PushPrefsSnapshot,
  ) {
    const { category, conferenceId } = payload;
    if (category !== "conferences" || conferenceId === null) return false;
    const known = await this.#findConference(Number(conferenceId), group).catch(() => null);
    const isOwn = known?.isCreator || this.#needs.isRoomOpen(String(conferenceId), payload.group);
    if (!isOwn) return false;
    const ownChoice = known ? choices.conferences[known.localId] : undefined;
    const groupChoice = payload.group === null ? undefined : choices.groups[payload.group];
    return !(ownChoice ?? groupChoice ?? choices.app);
  }

  async #findConference(serverId: number, group: string | null) {
    const connection = await this.#needs.groupCredentials.get(group);
    const row = await withWindowGroup(group, () => this.#needs.conferences.getByServerId(serverId));
    if (!connection || !row) return null;
    // The creator is the first of the moderators.
    const [creatorId] = idsInJson(row.moderator_ids);
    const { user_id_on_server: userId } = connection;
    return { localId: row.id, isCreator: userId !== null && creatorId === Number(userId) };
  }

  #isViewingPushSubject(payload: NotificationPayload) {
    const { group, focused } = this.#uiContext;
    const isOfOtherGroup = payload.group !== null && group !== null && payload.group !== group;
    return focused && !isOfOtherGroup && isPushAboutOpenEntity(payload, this.#uiContext);
  }
}

function cardOf(
  payload: NotificationPayload,
  subject: string,
  { rowId, silent, namesGroup }: Pick<NotificationCard, "rowId" | "silent"> & { namesGroup: boolean },
): NotificationCard {
  const { title, message, group, priority } = payload;
  const text = message || (title === DEFAULT_TITLE ? "" : title);
  return {
    rowId,
    title: withoutMarksAndGaps(subject || (message ? title : DEFAULT_TITLE)),
    // Of two cards that say the same some desktops show only one.
    body: withoutMarksAndGaps([namesGroup && group, text].filter(Boolean).join(" · ")),
    subText: group,
    priority,
    deeplinkUrl: deeplinkFromPayload(payload),
    silent,
  };
}
