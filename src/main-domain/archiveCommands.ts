import { comesLater } from "./comesLater.ts";

/** Documents leaving and entering a group as one archive. */
export const ARCHIVE_COMMANDS = {
  "docs.exportStart": comesLater(),
  "docs.exportStatus": comesLater(),
  "docs.exportDownload": comesLater(),
  "docs.importPreview": comesLater(),
  "docs.importArchive": comesLater(),
};
