/*
 * Renders the next step of an update as a single chip: progress while a build is being fetched, a
 * button that installs or restarts when one is ready, otherwise a button that downloads the offer.
 * The parent hands in the shared state, and the chip keeps only its own fetch flag, error and
 * dialog flag. Failures of its actions end up in one complaint, shown below the button or alone if
 * no button applies.
 */
import { useEffect, useState } from "react";
import { formatUpdateVersion, isSameBuild, toBuildNumber } from "../../domain/utils/appVersions.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { UpdateInstallDialog } from "./UpdateInstallDialog.tsx";
import { downloadUpdate, reloadUpdates, type Updates } from "./useUpdates.ts";
import "./UpdateChip.css";

/** What starts the build that is here. */
const READY = {
  win32: {
    label: "Перезапустить для установки",
    hint: "Перезапустить приложение и поставить обновление",
  },
  linux: {
    label: "Скачано — установить",
    hint: "Показать, как установить обновление",
  },
  replaced: {
    label: "Перезапустить для новой сборки",
    hint: "Новая сборка уже установлена",
  },
};

/** Under the running version: the one step that leads to the next. */
export function UpdateChip({ updates }: { updates: Updates }) {
  const [isFetching, setIsFetching] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [isInstallOpen, setIsInstallOpen] = useState(false);
  const { platform, offer, downloaded, downloading, progress, isReplaced } = updates;
  // A replaced build wins over the platform, since it needs just a restart. Whatever is not win32
  // takes the Linux way.
  const way = isReplaced ? "replaced" : platform === "win32" ? "win32" : "linux";
  const arrived = formatUpdateVersion(downloaded?.version, downloaded?.build);

  // It may have been fetched from another screen, after this one had failed to.
  useEffect(() => {
    if (arrived) setError(null);
  }, [arrived]);

  async function download() {
    setError(null);
    // Set before the wait, so the progress replaces the button at once and a second click cannot
    // start another download. The `catch` below turns a failure into text, so the flag is cleared
    // in both cases.
    setIsFetching(true);
    await downloadUpdate().catch((failure) => setError(errorMessage(failure)));
    setIsFetching(false);
  }

  // Serves both the Windows install and the restart into a replaced build. Success needs no
  // further step here; a refusal reloads the state so that the chip can change its offer.
  async function restart() {
    setError(null);
    try {
      const answer = await callDomain("updates.installNow");
      if (answer.ok) return;
      setError(answer.error ?? null);
      // A file that is gone can be fetched again.
      await reloadUpdates();
    } catch (failure) {
      setError(errorMessage(failure));
    }
  }

  // Closes the dialog first and keeps the reason as the chip's complaint.
  function giveUpFile(reason: string) {
    setIsInstallOpen(false);
    setError(reason);
    reloadUpdates();
  }

  const complaint = error && (
    <p className="update-complaint" role="alert">
      {error}
    </p>
  );
  // A percent of 0 or none leaves the number out; 37 reads as "37%".
  if (isFetching || downloading) {
    return (
      <span className="update-chip busy">
        <span className="orbit" />
        Скачиваем… {progress?.percent ? `${progress.percent}%` : ""}
      </span>
    );
  }
  // What was downloaded may be older than the offer.
  if (isReplaced || (downloaded?.version && (!offer || isSameBuild(downloaded, offer)))) {
    return (
      <>
        <button
          type="button"
          className="update-chip ready"
          title={READY[way].hint}
          onClick={way === "linux" ? () => setIsInstallOpen(true) : restart}
        >
          {READY[way].label}
        </button>
        {complaint}
        {isInstallOpen && way === "linux" && (
          <UpdateInstallDialog
            version={arrived}
            onClose={() => setIsInstallOpen(false)}
            onNeedRedownload={giveUpFile}
          />
        )}
      </>
    );
  }
  // Also reached with an older file on disk: with 120 downloaded and 121 on offer, the button
  // below fetches 121.
  if (!offer?.version) return complaint;
  const build = toBuildNumber(offer.build);
  const name = build ? `сборка ${build}` : `версия ${offer.version}`;
  return (
    <>
      <button type="button" className="update-chip" title={`Скачать обновление (${name})`} onClick={download}>
        Доступна {name} — обновить
      </button>
      {complaint}
    </>
  );
}
