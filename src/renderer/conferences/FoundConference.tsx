/*
 * Turns the answer to a link lookup into a small card: title, status and start time when `info`
 * has come, then the notes on how the user would enter. It keeps no state and depends on its props
 * alone.
 */
import type { Answer } from "../lib/desktopBridge.ts";
import { ConferenceStatusLabels } from "./conferenceLabels.ts";
import "./FoundConference.css";

/** What an invite link leads to, before one goes there. */
export function FoundConference({ kind, info, viaGroupName, anon }: Answer<"conf.linkInfo">) {
  // Each part is tested by itself, so a moderator link without `info` still shows its note. A
  // status without a label is printed as it came, and the start is given in the computer's own
  // time zone.
  return (
    <div className="found-conference">
      {info && (
        <>
          <h3>{info.title}</h3>
          <p className="tabular">
            {ConferenceStatusLabels[info.status] ?? info.status}
            {info.scheduled_at && ` · ${new Date(info.scheduled_at).toLocaleString("ru-RU")}`}
          </p>
          {info.description && <p>{info.description}</p>}
        </>
      )}
      {kind === "moderator" && (
        <p className="note">Ссылка модератора: вы войдёте с правами управления видеоконференцией</p>
      )}
      {viaGroupName && (
        <p className="note">
          Найдена в группе «{viaGroupName}» — войдём от её имени, активная группа не переключается.
        </p>
      )}
      {anon && <p className="note">Вы не входите в группу этой видеоконференции — войдёте как гость.</p>}
    </div>
  );
}
