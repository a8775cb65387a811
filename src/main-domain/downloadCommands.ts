import { comesLater } from "./comesLater.ts";

/** Documents saved, opened and read on this computer. */
export const DOWNLOAD_COMMANDS = {
  "docs.downloadFile": comesLater(),
  "docs.textContent": comesLater(),
  "docs.transcriptSource": comesLater(),
};
