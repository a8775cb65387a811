import { useState } from "react";
import { isSameBuild, toBuildNumber } from "../../domain/utils/appVersions.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { downloadUpdate, reloadUpdates, type Updates } from "./useUpdates.ts";
import "./UpdateChip.css";

/** What starts the build that is here. */
const READY = {
  win32: {
    label: "Перезапустить для установки",
    hint: "Перезапустить приложение и поставить обновление",
    command: "updates.installNow",
  },
  linux: {
    label: "Скачано — установить",
    hint: "Открыть установщик пакета",
    command: "updates.openInstaller",
  },
  replaced: {
    label: "Перезапустить для новой сборки",
    hint: "Новая сборка уже установлена",
    command: "updates.installNow",
  },
} as const;

/** Under the running version: the one step that leads to the next. */
export function UpdateChip({ updates }: { updates: Updates }) {
  const [isFetching, setIsFetching] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const { platform, offer, downloaded, downloading, progress, isReplaced } = updates;
  const ready = READY[isReplaced ? "replaced" : platform === "win32" ? "win32" : "linux"];

  async function download() {
    setError(null);
    setIsFetching(true);
    await downloadUpdate().catch((failure) => setError(errorMessage(failure)));
    setIsFetching(false);
  }

  async function install() {
    setError(null);
    try {
      const answer = await callDomain(ready.command);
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
  if (isReplaced || (downloaded?.version && (!offer || isSameBuild(downloaded, offer)))) {
    return (
      <>
        <button type="button" className="update-chip ready" title={ready.hint} onClick={install}>
          {ready.label}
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
