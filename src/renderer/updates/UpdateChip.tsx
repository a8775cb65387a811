import { useState } from "react";
import { isSameBuild, toBuildNumber } from "../../domain/utils/appVersions.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { downloadUpdate, reloadUpdates, type Updates } from "./useUpdates.ts";
import "./UpdateChip.css";

/** Under the running version: the one step that leads to the next. */
export function UpdateChip({ updates }: { updates: Updates }) {
  const [isFetching, setIsFetching] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const { platform, offer, downloaded, downloading, progress } = updates;
  const isWindows = platform === "win32";

  async function download() {
    setError(null);
    setIsFetching(true);
    await downloadUpdate().catch((failure) => setError(errorMessage(failure)));
    setIsFetching(false);
  }

  async function install() {
    setError(null);
    try {
      const answer = await callDomain(isWindows ? "updates.installNow" : "updates.openInstaller");
      if (answer.ok) return;
      setError(answer.error ?? null);
      // A file that is gone can be fetched again.
      await reloadUpdates();
    } catch (failure) {
      setError(errorMessage(failure));
    }
  }

  const complaint = error && (
    <p className="update-complaint" role="alert">
      {error}
    </p>
  );
  if (isFetching || downloading) {
    return (
      <span className="update-chip busy">
        <span className="orbit" />
        Скачиваем… {progress?.percent ? `${progress.percent}%` : ""}
      </span>
    );
  }
  // What was downloaded may be older than the offer.
  if (downloaded?.version && (!offer || isSameBuild(downloaded, offer))) {
    return (
      <>
        <button
          type="button"
          className="update-chip ready"
          title={isWindows ? "Перезапустить приложение и поставить обновление" : "Открыть установщик пакета"}
          onClick={install}
        >
          {isWindows ? "Перезапустить для установки" : "Скачано — установить"}
        </button>
        {complaint}
      </>
    );
  }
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
