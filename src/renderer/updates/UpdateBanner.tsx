/*
 * Shows at most one update notice at a time, picked from the shared update state: first a
 * downloaded build, then an install that failed and left no file, then the first run of a newly
 * installed build. Domain events raise or clear the error line and bring a closed notice back. The
 * buttons call the domain and then reload the shared state, so the next render picks the notice
 * afresh. Closing either of the first two lasts only as long as this component's state, while
 * closing the third is kept in local storage.
 */
import { type ReactNode, useContext, useEffect, useEffectEvent, useState } from "react";
import { formatUpdateVersion, isSameBuild } from "../../domain/utils/appVersions.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { TabShown } from "../kit/TabShown.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { isFormOpen, isModalOpen } from "../lib/isFormOpen.ts";
import { readLocalValue, writeLocalValue } from "../lib/localStore.ts";
import { ChangeList } from "./ChangeList.tsx";
import { findReleaseNotes } from "./findReleaseNotes.ts";
import { UpdateInstallDialog } from "./UpdateInstallDialog.tsx";
import { UpdateNotesBlock } from "./UpdateNotesBlock.tsx";
import { useUpdateEvents } from "./useUpdateEvents.ts";
import { downloadUpdate, reloadUpdates, useUpdates } from "./useUpdates.ts";
import "./UpdateBanner.css";

/** The build whose notice was closed last. */
const SEEN_KEY = "korvan_installed_seen_build";

/** Above the groups: a downloaded build waits to be installed, or a new one runs for the first time. */
export function UpdateBanner() {
  const updates = useUpdates();
  /** Until another build has been downloaded. */
  const [isHidden, setIsHidden] = useState(false);
  // Stored as text and turned back into a number here, because the notice's build is compared with
  // `===`: "120" would never equal 120.
  const [seenBuild, setSeenBuild] = useState(() => Number(readLocalValue(SEEN_KEY)));
  const [error, setError] = useState<string | null>(null);
  // "open" shows the Linux install dialog. "putOff" remembers that a download arrived while the
  // tab was hidden or the user was busy.
  const [installing, setInstalling] = useState<"open" | "putOff" | null>(null);
  const isShown = useContext(TabShown);

  useUpdateEvents(({ kind, payload }) => {
    // An error event is taken up only while there is a downloaded build or a failed install whose
    // notice has not been closed. Other errors are dropped here.
    const isConcerned = !isHidden && (updates?.downloaded || updates?.failedInstall);
    if (kind === "error" && isConcerned) setError(payload.message || "Не удалось установить обновление");
    if (kind !== "downloaded") return;
    setError(null);
    // A fresh download brings back a notice that was closed for an earlier one.
    setIsHidden(false);
    if (payload.platform === "linux") setInstalling(isShown && !isBusy() ? "open" : "putOff");
  });

  // An effect event reads the latest `installing` without making it a dependency, so the effect
  // below runs when the tab is shown or hidden and not each time the dialog changes state.
  const openPutOff = useEffectEvent(() => {
    if (installing === "putOff" && !isBusy()) setInstalling("open");
  });
  useEffect(() => {
    if (isShown) openPutOff();
  }, [isShown]);

  // A refusal arrives as an answer with `ok` false and a broken call as an exception; both end in
  // the same error line, and the state is reloaded either way.
  async function install() {
    setError(null);
    try {
      const answer = await callDomain("updates.installNow");
      if (!answer.ok) setError(answer.error ?? "Не удалось установить обновление");
    } catch (failure) {
      setError(errorMessage(failure));
    }
    // The file may be gone.
    await reloadUpdates();
  }

  // Keeps no busy flag of its own: the button follows `updates.downloading` from the shared state.
  async function downloadAgain() {
    setError(null);
    await downloadUpdate().catch((failure) => setError(errorMessage(failure)));
  }

  // The error has to go too, since `complaint` is returned by itself when no notice applies and
  // would otherwise outlive the closed banner.
  function hide() {
    setIsHidden(true);
    setInstalling(null);
    setError(null);
  }

  // The dialog reports that its file is gone. The reason moves into `error`, which outlasts the
  // dialog, and the reload refreshes what counts as downloaded.
  function giveUpFile(reason: string) {
    setInstalling(null);
    setError(reason);
    reloadUpdates();
  }

  const complaint = error && <ErrorLine>{error}</ErrorLine>;

  // What could be installed has been, and the chip beside the version leads on.
  if (!updates || updates.isReplaced) return null;
  const { offer, downloaded, installedNotice, failedInstall } = updates;
  if (downloaded?.version && !isHidden) {
    const isWindows = updates.platform === "win32";
    const label = formatUpdateVersion(downloaded.version, downloaded.build);
    // Both the failure note and the release notes need matching builds. If 120 failed and 121 is
    // now downloaded, the failure note gives way to the Windows hint; if 122 is already on offer,
    // its notes are not shown for 121.
    return (
      <>
        <Banner
          title={`Обновление ${label} скачано`}
          note={
            failedInstall && isSameBuild(failedInstall, downloaded)
              ? "В прошлый раз установить не удалось, работает прежняя сборка"
              : isWindows && downloaded.sha256 && "Установится при перезапуске"
          }
          changes={
            offer?.notes && isSameBuild(downloaded, offer) ? <UpdateNotesBlock notes={offer.notes} /> : null
          }
          closeLabel="Скрыть до перезапуска"
          onClose={hide}
        >
          {isWindows ? (
            <Button onClick={install}>Перезапустить сейчас</Button>
          ) : (
            <Button onClick={() => setInstalling("open")}>Установить обновление</Button>
          )}
        </Banner>
        {complaint}
        {installing === "open" && (
          <UpdateInstallDialog
            version={label}
            onClose={() => setInstalling(null)}
            onNeedRedownload={giveUpFile}
          />
        )}
      </>
    );
  }

  // Reached when the failed install left nothing to retry with, so the only way on is a new
  // download. Once closed, control falls through to the installed notice.
  if (failedInstall && !downloaded && !isHidden) {
    return (
      <>
        <Banner
          title={`Обновление ${formatUpdateVersion(failedInstall.version, failedInstall.build)} не установилось`}
          note="Работает прежняя сборка. Теперь обновление скачается целиком."
          closeLabel="Закрыть"
          onClose={hide}
        >
          <Button busy={Boolean(updates.downloading)} busyLabel="Скачиваем…" onClick={downloadAgain}>
            Скачать снова
          </Button>
        </Banner>
        {complaint}
      </>
    );
  }

  // With build 120 installed and 120 stored as seen, only a pending error is left to show, or
  // nothing.
  if (!installedNotice || installedNotice.build === seenBuild) return complaint;
  const { version, build } = installedNotice;
  const items = findReleaseNotes(build)?.items;
  return (
    <Banner
      title={`Обновление установлено — версия ${formatUpdateVersion(version || "Korvan", build)}`}
      changes={items && <ChangeList items={items} />}
      closeLabel="Закрыть"
      onClose={() => {
        // The stored value keeps the notice closed on later starts; the state beside it closes it
        // now.
        writeLocalValue(SEEN_KEY, String(build));
        setSeenBuild(build);
      }}
    />
  );
}

/** With a dialog or a form before him, perhaps with this very download: the banner waits for the user. */
const isBusy = () => isModalOpen() || isFormOpen();

type BannerProps = {
  title: string;
  /**
   * `false` and `null` are allowed so that callers can pass a condition joined to a text with
   * `&&`.
   */
  note?: string | false | null;
  /** Opened in place. */
  changes?: ReactNode;
  closeLabel: string;
  onClose: () => void;
  children?: ReactNode;
};

/**
 * The frame that all three notices share. The toggle for the changes appears only if there are
 * some, and they start folded.
 */
function Banner({ title, note, changes, closeLabel, onClose, children }: BannerProps) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <section className="update-banner" aria-label={title}>
      <header>
        <div role="status">
          <b>{title}</b>
          {note && <p className="note">{note}</p>}
        </div>
        <div className="row">
          {changes && (
            <Button tone="ghost" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
              {isOpen ? "Скрыть изменения" : "Что нового"}
            </Button>
          )}
          {children}
        </div>
        <IconButton icon="x" label={closeLabel} onClick={onClose} />
      </header>
      {isOpen && changes}
    </section>
  );
}
