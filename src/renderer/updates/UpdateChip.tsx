import { useState } from "react";
import { toBuildNumber } from "../../domain/utils/appVersions.ts";
import type { UpdateManifest } from "../../domain/utils/bridgeEvents.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { useNextBuild } from "./useNextBuild.ts";
import "./UpdateChip.css";

/** Under the running version: the one step that leads to the next. */
export function UpdateChip() {
  const { offer, isReady, isWindows, isDownloading, progress, ...next } = useNextBuild();
  const [error, setError] = useState<string | null>(null);

  async function download() {
    setError(null);
    next.startDownload();
    try {
      await callDomain("updates.download");
      // Only the main window is told by an event.
      await next.reload();
    } catch (failure) {
      setError(errorMessage(failure));
      next.endDownload();
    }
  }

  async function install() {
    setError(null);
    try {
      const answer = await callDomain(isWindows ? "updates.installNow" : "updates.openInstaller");
      if (answer.ok) return;
      setError(answer.error ?? null);
      // A file that is gone can be fetched again.
      await next.reload();
    } catch (failure) {
      setError(errorMessage(failure));
    }
  }

  const complaint = error && (
    <p className="update-complaint" role="alert">
      {error}
    </p>
  );
  if (isDownloading) {
    return (
      <span className="update-chip busy">
        <span className="orbit" />
        Скачиваем… {progress?.percent ? `${progress.percent}%` : ""}
      </span>
    );
  }
  if (isReady) {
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
  const name = nameOf(offer);
  return (
    <>
      <button type="button" className="update-chip" title={`Скачать обновление (${name})`} onClick={download}>
        Доступна {name} — обновить
      </button>
      {complaint}
    </>
  );
}

function nameOf({ version, build_number }: UpdateManifest) {
  const build = toBuildNumber(build_number);
  return build ? `сборка ${build}` : `версия ${version}`;
}
