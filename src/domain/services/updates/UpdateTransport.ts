import type { UpdateCheckResult, UpdateEvents, UpdateManifest } from "../../utils/bridgeEvents.ts";
import type { UpdateDecision } from "./DesktopUpdateService.ts";

/** A file that was fetched, and what it brings. */
export type DownloadedUpdate = {
  version: string;
  build: number | null;
  path: string;
  size: number;
  /** Null when the server gave none: such a file starts only when the user asks for it. */
  sha256: string | null;
  isPatch?: true;
  fromBuild?: number;
  toBuild?: number;
};

export type LiveUpdateState = {
  /** Under this name the server keeps the builds for this system. */
  channel: string;
  /** Of the last check. */
  manifest: UpdateManifest | null;
  decision: UpdateDecision | null;
  downloaded: DownloadedUpdate | null;
  downloading: boolean;
  progress: UpdateEvents["download-progress"] | null;
  /** Set while a build runs for the first time after an earlier one. */
  installedNotice: { build: number; version: string } | null;
  /** What was to be installed when the application ended, although the build before still runs. */
  failedInstall: DownloadedUpdate | null;
  /** The system has installed another build, which waits for a restart. */
  isReplaced: boolean;
};

/** With `needRedownload` the file has gone or has changed. */
type Refusal = { ok: false; error?: string; needRedownload?: true };
type Answer<Result = unknown> = Promise<({ ok: true } & Result) | Refusal>;

/** What the main process does for updates: everything that takes the network, the disk or other programs. */
export type UpdateTransport = {
  checkNow(options: { manual: boolean }): Promise<Partial<UpdateCheckResult>>;
  getState(): Promise<Partial<LiveUpdateState>>;
  /** Fails with a sentence for the user. */
  downloadAndInstall(): Answer<{ path: string; isPatch?: true }>;
  /** "timeout": the system has not said whether its installer opened. */
  openInstaller(): Answer<{ opened?: "timeout"; path?: string }>;
  showInFolder(): Answer;
  installCommand(): Answer<{ command: string }>;
  installNow(): Answer;
};
