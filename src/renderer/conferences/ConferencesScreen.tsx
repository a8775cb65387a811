/*
 * Shows the group's conferences and the ways to find, create, import, enter and delete them. What
 * is typed settles into a search, which together with the order is sent to the local read; the
 * moderator filter and then the tab narrow its result on the screen. A separate request brings the
 * server's data, and both it and the list are tied to "conferences-updated". Joining and deleting
 * run through one set of commands whose error is shown above the list.
 */
import { useCallback, useEffect, useState } from "react";
import type { ConferenceFilter, ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { inviteLinkIn, looksLikeConferenceLink } from "../../domain/utils/conferenceAppLink.ts";
import { Button } from "../kit/controls/Button.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { SyncLine } from "../kit/controls/SyncLine.tsx";
import { useCommands } from "../kit/hooks/useCommands.ts";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { useTimedState } from "../kit/hooks/useTimedState.ts";
import { LoadState } from "../kit/LoadState.tsx";
import { MenuButton } from "../kit/MenuButton.tsx";
import { NothingStored } from "../kit/NothingStored.tsx";
import { RefreshLine } from "../kit/RefreshLine.tsx";
import { NothingFound } from "../kit/rows/NothingFound.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { type ServerRequest, useServerRefresh } from "../kit/useServerRefresh.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import type { OpenViewTab } from "../nav/OpenViewTab.ts";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionNavBar, type SectionWays } from "../nav/SectionNavBar.tsx";
import { useReportOpenEntity } from "../tabs/TabReport.tsx";
import { ConferenceEditModal } from "./ConferenceEditModal.tsx";
import { ConferenceFilters } from "./ConferenceFilters.tsx";
import { ConferenceImportModal } from "./ConferenceImportModal.tsx";
import { ConferenceJoinModal } from "./ConferenceJoinModal.tsx";
import { closeConferenceRoomWindows } from "./ConferenceRoomWindows.ts";
import { CONFERENCE_ROW_HEIGHT, ConferenceRows } from "./ConferenceRows.tsx";
import { type ConferenceTabValue, isUnderTab } from "./conferenceTabs.ts";
import { roomIdsOf, useConferenceRoom } from "./useConferenceRoom.tsx";
import { useLedOnly } from "./useLedOnly.ts";
import "./ConferencesScreen.css";

type Props = SectionWays & {
  activeGroup: string | null;
  onBack: () => void;
  openViewTab: OpenViewTab;
  /** Gets the local id. */
  onOpenConference: (id: number) => void;
};

/**
 * How long the line about searching by an invite link stays: two seconds.
 */
const LINK_HINT_MS = 2000;

/**
 * The same command as the local read, told apart by refresh. It sends neither the search nor the
 * order, so what it asks of the server does not depend on what the user has narrowed the list to.
 */
const askServer = ({ userRefresh, ifOld }: ServerRequest) =>
  callDomain("conf.list", { refresh: true, userRefresh, ifOld });

/** The conferences of the group, from this computer; the server's are brought in the background. */
export function ConferencesScreen({ activeGroup, onBack, onOpenConference, ...ways }: Props) {
  // The raw text belongs to the field; the trimmed and settled search below drives the reading, so
  // the list is not read at every keystroke.
  const [typed, setTyped] = useState("");
  const search = useSettled(typed.trim());
  const [sortBy, setSortBy] = useState<ConferenceFilter["sortBy"]>("");
  // An empty search or order is left out of the request: a search for "план" with no order sends {
  // search: "план" }. The function stays the same until one of the two changes, which keeps an
  // unrelated render from looking like a new question to useLiveData.
  const readConferences = useCallback(
    () => callDomain("conf.list", { ...(search && { search }), ...(sortBy && { sortBy }) }),
    [search, sortBy],
  );
  const list = useLiveData(readConferences, "conferences-updated");

  const [tab, setTab] = useState<ConferenceTabValue>("");
  const led = useLedOnly();
  // The filters get the list of this step, before the tab is applied, so they still see the
  // conferences of the other tabs. Both lists are undefined until the first read is through.
  const conferences = list.data?.filter(led.isWanted);
  const shown = conferences?.filter((conference) => isUnderTab(conference, tab));
  // Gets the search text just when a loaded list shows nothing for it. While the list is loading,
  // shown?.length is undefined and the value is false.
  const server = useServerRefresh(askServer, "conferences-updated", {
    searchedInVain: shown?.length === 0 && search,
  });

  // One value for all three, so two dialogs cannot be open at once.
  const [dialog, setDialog] = useState<"new" | "import" | "link" | null>(null);
  const closeDialog = () => setDialog(null);
  // Taken from the settled search. It offers the way in when nothing is found and fills in the
  // join dialog.
  const inviteLink = inviteLinkIn(search);
  const [hasLinkHint, setHasLinkHint] = useTimedState(false, LINK_HINT_MS);

  const room = useConferenceRoom();
  // Joining has a key for each conference, so that just the button of the row being entered turns
  // busy.
  const { running, error, run } = useCommands<"delete" | `join ${number}`>();
  const deletion = useQuestion();
  const askToDelete = (conference: ConferenceRow) =>
    deletion.ask({
      title: "Удалить видеоконференцию?",
      text: `Видеоконференция «${conference.title}» будет удалена без возможности восстановления. Все записи видеоконференции тоже пропадут.`,
      act: () =>
        run("delete", async () => {
          // Made while the conference still exists, and asked once the deletion has gone through.
          const idsNow = roomIdsOf(conference);
          await callDomain("conf.delete", { id: conference.id });
          // A failed deletion throws before this line, so the rooms stay open and the list is not
          // read again.
          closeConferenceRoomWindows(idsNow(), { notice: "deleted" });
          await list.reload();
        }),
    });

  useReportAllConferences();

  // True just when the local read itself gave nothing without a search. A list that the tab or the
  // moderator filter has emptied does not count, and neither does one that is still loading.
  const isEmpty = !search && list.data?.length === 0;
  // Used both for a group with nothing stored and for a list that a filter has emptied. The
  // moderator filter needs its own words, since conferences may well exist then.
  const nothingWanted = led.isOn ? (
    <NoConferences
      title="Нет видеоконференций, где вы модератор"
      hint="Вы не создавали видеоконференций, и вас не назначали модератором"
    />
  ) : (
    <NoConferences
      title="Нет видеоконференций"
      hint="Нажмите «Новая видеоконференция» или «Обновить список»"
    />
  );
  // An empty list has three explanations, tried in this order: a search that found nothing,
  // nothing stored on this computer, where the state of the server request matters as well, and a
  // filter that hides everything. Headings are drawn just with no tab and no order chosen, because
  // sections would break up a chosen order.
  return (
    <div className="screen listing conferences-screen">
      <ScreenHeader title="Видеоконференции" backLabel="Назад" onBack={onBack}>
        <SectionNavBar {...ways} addressGroup={activeGroup} addressSection="conferences" />
      </ScreenHeader>
      <div className="conference-tools">
        <SearchField
          ofList
          aria-label="Поиск видеоконференций"
          placeholder="Ссылка, название или описание..."
          title="Поиск видеоконференций: вставьте ссылку-приглашение или введите название/описание"
          value={typed}
          onChange={(text) => {
            setTyped(text);
            // Judges the raw text at once, so a pasted link gets its line before the search has
            // settled. Text that is no link takes the line away.
            setHasLinkHint(looksLikeConferenceLink(text));
          }}
        />
        <Button
          tone="accent"
          icon="plus"
          title="Создать новую видеоконференцию"
          onClick={() => setDialog("new")}
        >
          Новая видеоконференция
        </Button>
        <IconButton icon="link" label="Войти по ссылке-приглашению" onClick={() => setDialog("link")} />
        <IconButton
          icon="refreshCw"
          label="Обновить список"
          spinning={server.isRefreshing}
          onClick={() => server.refresh({ userRefresh: true })}
        />
        <MenuButton
          icon="moreVertical"
          label="Ещё действия"
          items={[
            {
              label: "Импорт",
              icon: "download",
              title: "Создать видеоконференцию из готовой записи видеоконференции",
              onSelect: () => setDialog("import"),
            },
          ]}
        />
      </div>
      <ConferenceFilters
        conferences={conferences ?? []}
        tab={tab}
        onTab={setTab}
        led={led}
        sortBy={sortBy}
        onSortBy={setSortBy}
      >
        {hasLinkHint ? (
          <SyncLine running>Ищем по ссылке-приглашению…</SyncLine>
        ) : (
          <RefreshLine {...server} isEmpty={isEmpty || !list.data} />
        )}
      </ConferenceFilters>
      {error && (
        <div className="conference-failure">
          <ErrorLine>{error}</ErrorLine>
        </div>
      )}
      <LoadState
        {...list}
        data={shown}
        loading={
          <div className="conferences-to-come">
            <Loading rows={6} rowHeight={CONFERENCE_ROW_HEIGHT} />
          </div>
        }
        empty={
          search ? (
            <NothingFound
              search={search}
              action={
                // Its conference may belong to another group, or be known here without its links.
                inviteLink && <Button onClick={() => setDialog("link")}>Войти по ссылке</Button>
              }
            />
          ) : isEmpty ? (
            <NothingStored
              server={server}
              loading={
                <NoConferences title="Синхронизация с сервером…" hint="Загружаем видеоконференции группы" />
              }
            >
              {nothingWanted}
            </NothingStored>
          ) : (
            nothingWanted
          )
        }
      >
        {(rows) => (
          <ConferenceRows
            conferences={rows}
            bySection={!tab && !sortBy}
            query={[search, sortBy, tab, led.isOn].join()}
            running={running}
            openViewTab={ways.openViewTab}
            onOpen={onOpenConference}
            onJoin={(conference) => run(`join ${conference.id}`, () => room.join(conference))}
            onDelete={askToDelete}
          />
        )}
      </LoadState>
      {deletion.question}
      {room.notice}
      {dialog === "new" && (
        <ConferenceEditModal
          conference={null}
          groupSn={activeGroup}
          onClose={closeDialog}
          onSaved={() => {
            // The dialog goes first and the local list is read again behind it, so that the saved
            // conference appears without a request to the server from here.
            closeDialog();
            list.reload();
          }}
        />
      )}
      {dialog === "import" && (
        <ConferenceImportModal
          onClose={closeDialog}
          onImported={() => {
            closeDialog();
            list.reload();
          }}
        />
      )}
      {dialog === "link" && (
        <ConferenceJoinModal
          initialUrl={inviteLink ?? undefined}
          onClose={closeDialog}
          onClaimed={server.refresh}
        />
      )}
    </div>
  );
}

/** Whoever looks at the list needs no notifications about any of them. */
function useReportAllConferences() {
  const report = useReportOpenEntity();
  useEffect(() => {
    report("conference", "");
    // Takes the report back when the screen goes away; otherwise the list would still count as
    // being looked at.
    return () => report(null, null);
  }, [report]);
}

/**
 * The common look of the empty states, also used while the first synchronisation is under way.
 */
function NoConferences({ title, hint }: { title: string; hint: string }) {
  return (
    <EmptyState icon="video">
      <b>{title}</b>
      <br />
      {hint}
    </EmptyState>
  );
}
