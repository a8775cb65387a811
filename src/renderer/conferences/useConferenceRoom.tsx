import { useState } from "react";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { isConferenceDeleted } from "../../domain/utils/conferenceDeleted.ts";
import { AlreadyOpenModal } from "../kit/AlreadyOpenModal.tsx";
import { callDomain, watchGroup } from "../lib/desktopBridge.ts";
import {
  closeConferenceRoomWindows,
  focusConferenceRoomWindow,
  openConferenceRoomWindow,
  type RoomContext,
} from "./ConferenceRoomWindows.ts";
import { conferenceJoinEndErrorText } from "./conferenceJoinEndErrorText.ts";

/**
 * The way into a meeting, which is never opened twice: `notice` leads to the window that shows it already. `onLeave` is
 * called when that has been answered.
 */
export function useConferenceRoom(onLeave?: () => void) {
  const [openRoom, setOpenRoom] = useState<RoomContext | null>(null);

  /** Answers false while the notice asks. */
  async function open(url: string, room: RoomContext, title: string | null | undefined) {
    const answer = await openConferenceRoomWindow(url, room, title);
    const isElsewhere = answer !== false && answer.alreadyOpen;
    if (isElsewhere) setOpenRoom(room);
    return !isElsewhere;
  }

  async function join(conference: Pick<ConferenceRow, "id" | "server_id" | "title">) {
    const idsNow = roomIdsOf(conference);
    try {
      const { url } = await callDomain("conf.join", { id: conference.id });
      await open(url, idsNow(), conference.title);
      // Whoever comes first begins the meeting, and only the server knows that it is on.
      callDomain("conf.pullQuiet").catch(() => {});
    } catch (error) {
      if (isConferenceDeleted(error)) closeConferenceRoomWindows(idsNow());
      throw new Error(conferenceJoinEndErrorText(error), { cause: error });
    }
  }

  function leave() {
    setOpenRoom(null);
    onLeave?.();
  }

  const notice = openRoom && (
    <AlreadyOpenModal
      icon="video"
      title="Видеоконференция уже открыта"
      text="Эта видеоконференция уже открыта в отдельном окне — окно могло остаться позади других. Перейдите к нему, чтобы продолжить участие."
      actionLabel="Открыть окно видеоконференции"
      onAction={() => {
        focusConferenceRoomWindow(openRoom);
        leave();
      }}
      onClose={leave}
    />
  );
  return { open, join, notice };
}

/** By what its room is found, whenever that is asked for: by nothing once the window shows another group. */
export function roomIdsOf({ id, server_id }: Pick<ConferenceRow, "id" | "server_id">) {
  const isSameGroup = watchGroup();
  return (): RoomContext => (isSameGroup() ? { localId: id, serverId: server_id } : {});
}
