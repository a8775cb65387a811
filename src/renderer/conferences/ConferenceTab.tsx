/*
 * Shows one conference and connects its page with the room, the transcript and the edit form. The
 * row and the commands come from useConference, and the same commands are passed to the page and
 * to useTranscript, so they share one record of what is running. When a loaded conference turns
 * out to be deleted, the tab closes its rooms and goes back, but waits until it is on view and no
 * form is open.
 */
import { useContext, useEffect, useEffectEvent, useState } from "react";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { isConferenceDeleted } from "../../domain/utils/conferenceDeleted.ts";
import { Loading } from "../kit/controls/Loading.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { TabShown } from "../kit/TabShown.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import type { OpenDocumentRef } from "../nav/OpenDocumentRef.ts";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionNavBar, type SectionWays } from "../nav/SectionNavBar.tsx";
import { useReportOpened } from "../tabs/useReportOpened.ts";
import { ConferenceDetail } from "./ConferenceDetail.tsx";
import { ConferenceEditModal } from "./ConferenceEditModal.tsx";
import { closeConferenceRoomWindows } from "./ConferenceRoomWindows.ts";
import { conferenceJoinEndErrorText } from "./conferenceJoinEndErrorText.ts";
import { useConference } from "./useConference.ts";
import { roomIdsOf, useConferenceRoom } from "./useConferenceRoom.tsx";
import { useTranscript } from "./useTranscript.tsx";
import "./ConferenceDetail.css";

type Props = SectionWays & {
  conferenceId: number | string | null | undefined;
  activeGroup: string | null;
  onBack: () => void;
  onOpenDocumentRef: OpenDocumentRef;
};

/** One conference of the group. The tab host makes a new screen for each. */
export function ConferenceTab({ conferenceId, activeGroup, onBack, onOpenDocumentRef, ...ways }: Props) {
  // The id may arrive as text, so "12" becomes 12. Number turns null into 0 and undefined into
  // NaN.
  const { conference: loaded, commands } = useConference(Number(conferenceId));
  const conference = loaded.data?.conference;
  const room = useConferenceRoom();
  const transcript = useTranscript(commands, onOpenDocumentRef);
  // As the row was then: what is typed must not change under the user's hands.
  const [edited, setEdited] = useState<ConferenceRow | null>(null);

  useReportOpened("conference", conference?.server_id, conference?.title);

  const isShown = useContext(TabShown);
  // The way back is that of the tab on view, and a form that is open holds what somebody has written.
  const mustLeave = conference && isConferenceDeleted(loaded.error) && isShown && !edited;
  // Reads the row and onBack of the latest render, so neither has to be a dependency of the
  // effect. The rooms are closed without a notice here.
  const leave = useEffectEvent(() => {
    if (conference) closeConferenceRoomWindows({ localId: conference.id, serverId: conference.server_id });
    onBack();
  });
  // A deletion found while the tab is hidden or the form is open is not lost: mustLeave becomes
  // true once the tab is shown or the form closed, and the effect runs then.
  useEffect(() => {
    if (mustLeave) leave();
  }, [mustLeave]);

  const end = (conference: ConferenceRow) =>
    commands.run("end", async () => {
      // Made before the call and asked after it, when the rooms are to be closed.
      const idsNow = roomIdsOf(conference);
      try {
        await callDomain("conf.end", { id: conference.id });
        // Reached just when the server has accepted the end; after a refusal the rooms stay open.
        closeConferenceRoomWindows(idsNow(), { notice: "ended" });
      } catch (error) {
        // Replaces the error with a text meant for the user and keeps the original as its cause.
        // It leaves this function after the reload below has finished, so the command counts as
        // running until then.
        throw new Error(conferenceJoinEndErrorText(error, "end"), { cause: error });
      } finally {
        // A refusal may mean that somebody else has ended it.
        await loaded.reload();
      }
    });

  return (
    <div className="screen listing of-one">
      <ScreenHeader title="Видеоконференция" backLabel="Назад" onBack={onBack}>
        <SectionNavBar
          {...ways}
          addressGroup={activeGroup}
          addressSection="conferences"
          addressId={conference?.server_id}
        />
      </ScreenHeader>
      <LoadState {...loaded} loading={<ConferenceToCome />}>
        {(data) => (
          <ConferenceDetail
            {...data}
            commands={commands}
            onJoin={() => commands.run("join", () => room.join(data.conference))}
            onEdit={() => setEdited(data.conference)}
            onEnd={() => end(data.conference)}
            onOpenTranscript={transcript.openConferenceTranscript}
          />
        )}
      </LoadState>
      {room.notice}
      {transcript.text}
      {edited && (
        <ConferenceEditModal
          conference={edited}
          groupSn={activeGroup}
          onClose={() => setEdited(null)}
          onSaved={() => {
            // Closes the form before the reload, so if that reload finds the conference deleted,
            // the open form no longer holds the tab back.
            setEdited(null);
            loaded.reload();
          }}
        />
      )}
    </div>
  );
}

function ConferenceToCome() {
  return (
    <div className="conference-to-come">
      <Loading />
    </div>
  );
}
