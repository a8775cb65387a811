/*
 * Draws conferences as rows, under section headings or in the order given. Rows gets one function
 * for the cells, one for the commands at the end and one for opening a row. The last two reach the
 * parent's callbacks through a ref, so new callbacks from the parent do not make them new
 * functions; drawEnd does change with running, since its join button shows that state.
 */
import { useCallback } from "react";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { Faces } from "../kit/controls/Faces.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useLatest } from "../kit/hooks/useLatest.ts";
import { Icon } from "../kit/Icon.tsx";
import { RowCommands } from "../kit/rows/RowCommands.tsx";
import { Rows } from "../kit/rows/Rows.tsx";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import { ConferenceMarks } from "./ConferenceMarks.tsx";
import { conferenceBadges, conferenceWhenLabels, participantsCountText } from "./conferenceLabels.ts";
import { avatarStack, conferenceMembers } from "./conferenceMembers.ts";
import { inSections } from "./conferenceTabs.ts";
import { LiveDot } from "./LiveDot.tsx";
import "./ConferenceRows.css";

/**
 * What a row can ask of its parent. These are kept together because they are read through one ref.
 */
type Ways = {
  /** Gets the local id. */
  onOpen: (id: number) => void;
  openViewTab: OpenViewTab;
  onJoin: (conference: ConferenceRow) => void;
  onDelete: (conference: ConferenceRow) => void;
};

type Props = Ways & {
  conferences: ConferenceRow[];
  /** Under headings; else the order that the user has chosen stays. */
  bySection: boolean;
  /**
   * The screen joins its search, order, tab and moderator filter into this text, so it changes
   * when one of them does.
   */
  query: string;
  /** Has "join" with the id of each conference that is being entered. */
  running: ReadonlySet<string>;
};

/**
 * Exported because the screen's loading placeholder uses the same row height as the list that
 * replaces it.
 */
export const CONFERENCE_ROW_HEIGHT = 52;

const keyOf = ({ id }: ConferenceRow) => id;
/**
 * An ended scheduled conference gets "ended"; a permanent room with the same status gets no class.
 */
const classOf = ({ status, conference_type }: ConferenceRow) =>
  // A permanent room is never over.
  status === "ended" && conference_type !== "persistent" ? "ended" : undefined;

/** When, what, who, and the way in. A click elsewhere in a row leads to the page of its conference. */
export function ConferenceRows({ conferences, bySection, query, running, ...props }: Props) {
  const { attach, menuNode } = useOpenInNewTab();
  // The rest props are exactly the Ways. Handlers read ways.current at the moment of the click, so
  // they call the parent's latest callbacks although they were made in an earlier render.
  const ways = useLatest<Ways>(props);

  // The first function given to attach opens the conference in place, the second opens it in a tab
  // of its own with the options it is handed.
  const opener = useCallback(
    ({ id, title }: ConferenceRow) => ({
      title: "Открыть страницу видеоконференции",
      ...attach(
        () => ways.current.onOpen(id),
        (options) => {
          const view = { name: "conference", conferenceId: id } as const;
          // An empty title falls back to the general word. The options are spread last, so a title
          // among them would win over this one.
          ways.current.openViewTab(view, { title: title || "Видеоконференция", ...options });
        },
      ),
    }),
    [attach, ways],
  );
  // A live conference or a permanent room can be entered, so it gets the join button, accented
  // just when live; any other gets an arrow to its page. For conference 5 the button is busy while
  // running has "join 5". Leaving running out of the dependencies would keep the button in its old
  // state.
  const drawEnd = useCallback(
    (conference: ConferenceRow) => (
      <>
        {conference.sync_state === "pending_push" && (
          <span
            className="conference-waits"
            role="img"
            aria-label="Ожидает отправки"
            title="Ожидает отправки"
          >
            <Icon name="hourglass" size={14} />
          </span>
        )}
        <RowCommands>
          <IconButton
            icon="trash2"
            label={`Удалить видеоконференцию ${conference.title}`}
            title="Удалить видеоконференцию"
            onClick={() => ways.current.onDelete(conference)}
          />
        </RowCommands>
        {conference.status === "live" || conference.conference_type === "persistent" ? (
          <Button
            small
            tone={conference.status === "live" ? "accent" : "normal"}
            icon="play"
            iconSize={12}
            aria-label={`Войти в видеоконференцию ${conference.title}`}
            title="Войти в видеоконференцию"
            busy={running.has(`join ${conference.id}`)}
            busyLabel="Входим…"
            onClick={() => ways.current.onJoin(conference)}
          >
            Войти
          </Button>
        ) : (
          <IconButton
            icon="chevronRight"
            size={17}
            label={`Открыть видеоконференцию ${conference.title}`}
            title="Открыть видеоконференцию"
            onClick={() => ways.current.onOpen(conference.id)}
          />
        )}
      </>
    ),
    [running, ways],
  );

  // Rows gets either what inSections returns or a plain list. menuNode is drawn beside the rows
  // and belongs to the hook that gave attach.
  return (
    <>
      <Rows
        {...(bySection ? inSections(conferences) : { rows: conferences })}
        className="conferences"
        label="Видеоконференции"
        query={query}
        keyOf={keyOf}
        rowHeight={CONFERENCE_ROW_HEIGHT}
        classOf={classOf}
        opener={opener}
        end={drawEnd}
      >
        {drawConference}
      </Rows>
      {menuNode}
    </>
  );
}

/**
 * Stands outside the component because it needs nothing but the row, and so stays the same
 * function between renders.
 */
function drawConference(conference: ConferenceRow) {
  const isLive = conference.status === "live";
  // The labels are worked out against the moment of drawing, so they can change when the row is
  // drawn again.
  const { t1, t2 } = conferenceWhenLabels(conference, new Date());
  const members = conferenceMembers(conference);
  const { shown, more, total } = avatarStack(members);
  // Lists of the server only number people; their names come when the conference is opened.
  const hasFaces = members.some(({ name, email }) => name || email);
  // Without names or emails, five members show as the count alone: no faces and no "more". With a
  // total of 0 the whole cell is left out. An empty span takes the place of the live dot, so the
  // row keeps its first element.
  return (
    <>
      {isLive ? <LiveDot /> : <span />}
      <span className="two-lines">
        <b className="ellipsis">{t1}</b>
        {t2 && <span className="note ellipsis">{t2}</span>}
      </span>
      <span className="two-lines">
        <span className="conference-title">
          <span className="ellipsis">{conference.title}</span>
          {isLive && <Badge tone="danger">Идёт сейчас</Badge>}
        </span>
        <ConferenceMarks marks={conferenceBadges(conference)} />
      </span>
      {total > 0 && (
        <span className="conference-people" title={`Участники: ${participantsCountText(total)}`}>
          <Faces people={hasFaces ? shown : []} more={hasFaces ? more : 0}>
            {participantsCountText(total)}
          </Faces>
        </span>
      )}
    </>
  );
}
