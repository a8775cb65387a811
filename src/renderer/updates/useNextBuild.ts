/*
 * Keeps one component's picture of the coming build: what is offered, what has been downloaded,
 * how the download goes and how the last installation ended. A full reading of the state on mount
 * fills it, and update events then change single fields, so the view stays current without asking
 * again. The returned object adds the derived isReady and a few setters that touch this local
 * picture only. Callers run the real command themselves and use reload when they need the whole
 * truth again.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { isSameBuild } from "../../domain/utils/appVersions.ts";
import type { UpdateEvents, UpdateManifest } from "../../domain/utils/bridgeEvents.ts";
import type { UpdateState } from "../../main-domain/updateCommands.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { useUpdateEvents } from "./useUpdateEvents.ts";

type NextBuild = {
  isWindows: boolean;
  /** What the last check has found. */
  offer: UpdateManifest | null;
  downloaded: { version: string; build: number | null; sha256: string | null } | null;
  isDownloading: boolean;
  progress: UpdateEvents["download-progress"] | null;
  installedNotice: UpdateState["installedNotice"];
  failedInstall: UpdateState["failedInstall"];
};

/**
 * Stands until the first reading succeeds, and stays if that reading fails, so a failure looks the
 * same as having no update.
 */
const NOTHING_KNOWN: NextBuild = {
  isWindows: false,
  offer: null,
  downloaded: null,
  isDownloading: false,
  progress: null,
  installedNotice: null,
  failedInstall: null,
};

/** The build that comes next, from its offer to its installation. */
export function useNextBuild() {
  const [next, setNext] = useState(NOTHING_KNOWN);
  // Builds on the latest state instead of the rendered one, so that two events arriving before a
  // render don't undo each other's fields.
  const change = (changes: Partial<NextBuild>) => setNext((old) => ({ ...old, ...changes }));

  async function reload() {
    try {
      const state = await callDomain("updates.getState");
      const { platform, decision, manifest, downloaded, downloading, progress } = state;
      // Replaces every field at once, so local marks such as a dropped failure last only until the
      // next successful reading.
      change({
        isWindows: platform === "win32",
        offer: (decision?.status === "available" && manifest) || null,
        downloaded: downloaded?.version ? downloaded : null,
        isDownloading: Boolean(downloading),
        progress: progress ?? null,
        installedNotice: state.installedNotice,
        failedInstall: state.failedInstall,
      });
    } catch {
      // What is shown stays as it was.
    }
  }
  // Lets the effect run once on mount although reload is a new function in each render.
  const readFirst = useEffectEvent(reload);
  useEffect(() => void readFirst(), []);

  useUpdateEvents(({ kind, payload }) => {
    if (kind === "available") change({ offer: payload.manifest });
    else if (kind === "download-progress") change({ isDownloading: true, progress: payload });
    else if (kind === "error") change({ isDownloading: false, progress: null });
    else if (kind === "downloaded") {
      // Events say "windows" where the state that is read says "win32"; both end in the same flag.
      const isWindows = payload.platform === "windows";
      change({ isWindows, downloaded: payload, isDownloading: false, progress: null });
    }
  });

  const { offer, downloaded } = next;
  return {
    ...next,
    reload,
    /** What was downloaded is also the newest that there is. */
    isReady: downloaded !== null && (!offer || isSameBuild(downloaded, toBuild(offer))),
    // Shows the download as running before its first progress event; endDownload takes that back,
    // but leaves the progress in place.
    startDownload: () => change({ isDownloading: true }),
    endDownload: () => change({ isDownloading: false }),
    dropDownloaded: () => change({ downloaded: null }),
    dropFailure: () => change({ failedInstall: null }),
  };
}

const toBuild = ({ version, build_number }: UpdateManifest) => ({ version, build: build_number });
