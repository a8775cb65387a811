import { useEffect, useEffectEvent, useState } from "react";
import { isSameBuild } from "../../domain/utils/appVersions.ts";
import type { UpdateEvents } from "../../domain/utils/bridgeEvents.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { useUpdateEvents } from "./useUpdateEvents.ts";
import { downloadUpdate, HEARS_UPDATES, reloadUpdates, useUpdates } from "./useUpdates.ts";

export type OfferedBuild = { version: string | null; build: unknown };

type Progress = UpdateEvents["download-progress"];

type Download = {
  phase: "downloading" | "verifying" | "installing" | "done" | "error";
  /** What has arrived: the server may offer a newer build than the one that was asked for. */
  arrived: (OfferedBuild & { sha256: string | null }) | null;
  progress: Progress | null;
  startedAt: number;
  lastProgressAt: number;
  /** Of the last event that told how much has come. */
  sample: { at: number; received: number } | null;
  /** In bytes a second. */
  speed: number;
  error: string | null;
};

const FAILED = "Не удалось скачать обновление";
/** For reading that the application is about to close. */
const READING_MS = 2500;

/** Fetches a build, or follows the download that runs already, and starts its installation. */
export function useUpdateDownload(offer: OfferedBuild) {
  const known = useUpdates()?.progress ?? null;
  const [download, setDownload] = useState(beginDownload);
  const change = (changes: Partial<Download>) => setDownload((old) => ({ ...old, ...changes }));
  const finish = (arrived: Download["arrived"]) => change({ phase: "done", arrived, error: null });
  const fail = (error: unknown) => change({ phase: "error", error: errorMessage(error) || FAILED });

  useEffect(() => {
    // Where no events come, every reading counts as one.
    if (known && !HEARS_UPDATES) setDownload((old) => measure(old, known));
  }, [known]);

  async function fetchBuild() {
    const updates = await downloadUpdate();
    if (updates?.downloaded) finish(updates.downloaded);
  }

  const follow = useEffectEvent(async (signal: AbortSignal) => {
    try {
      const { downloaded, downloading } = await callDomain("updates.getState");
      if (signal.aborted) return;
      if (downloaded && !downloading && isSameBuild(downloaded, offer)) {
        finish(downloaded);
        return;
      }
      // Whoever is not told of its end joins the download that runs, and waits for the answer.
      if (!downloading || !HEARS_UPDATES) await fetchBuild();
    } catch (error) {
      fail(error);
    }
  });
  useEffect(() => {
    const closed = new AbortController();
    follow(closed.signal);
    return () => closed.abort();
  }, []);

  useUpdateEvents(({ kind, payload }) => {
    if (kind === "download-progress") setDownload((old) => measure(old, payload));
    else if (kind === "verifying") change({ phase: "verifying", error: null });
    else if (kind === "downloaded") finish(payload);
    else if (kind === "error") change({ phase: "error", error: payload.message || FAILED });
  });

  return {
    ...download,
    progress: download.progress ?? known,
    async downloadAgain() {
      setDownload(beginDownload());
      await fetchBuild().catch(fail);
    },
    /** Goes on after the dialog was closed: the user has asked for it. */
    install() {
      change({ phase: "installing", error: null });
      setTimeout(async () => {
        try {
          const answer = await callDomain("updates.installNow");
          if (answer.ok) return;
          reloadUpdates();
          change({ phase: answer.needRedownload ? "error" : "done", error: answer.error ?? null });
        } catch (error) {
          change({ phase: "done", error: errorMessage(error) });
        }
      }, READING_MS);
    },
  };
}

function beginDownload(): Download {
  const now = Date.now();
  return {
    phase: "downloading",
    arrived: null,
    progress: null,
    startedAt: now,
    lastProgressAt: now,
    sample: null,
    speed: 0,
    error: null,
  };
}

/** The speed jumps from event to event, so each only nudges it. */
function measure(download: Download, progress: Progress): Download {
  const now = Date.now();
  const { received } = progress;
  const { sample, speed } = download;
  if (sample?.received === received) return download;
  const latest = sample && now > sample.at ? ((received - sample.received) * 1000) / (now - sample.at) : -1;
  const mixed = speed > 0 ? 0.6 * speed + 0.4 * latest : latest;
  return {
    ...download,
    progress,
    lastProgressAt: now,
    sample: { at: now, received },
    speed: latest >= 0 ? mixed : speed,
  };
}
