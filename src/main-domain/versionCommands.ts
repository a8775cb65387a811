import { comesLater } from "./comesLater.ts";

/** The history of a document, and what the server makes of its file. */
export const VERSION_COMMANDS = {
  "docs.versions": comesLater(),
  "docs.versionDiff": comesLater(),
  "docs.versionDownload": comesLater(),
  "docs.versionText": comesLater(),
  "docs.versionRestore": comesLater(),
  "docs.versionDelete": comesLater(),
  "docs.undoEdits": comesLater(),
  "docs.reprocess": comesLater(),
  "docs.fastReprocess": comesLater(),
  "docs.autoTag": comesLater(),
  "docs.cancelProcessing": comesLater(),
  "docs.cancelProcessingMany": comesLater(),
};
