import { comesLater } from "./comesLater.ts";

/** Changing the pages of a document that is on the server. */
export const PAGE_COMMANDS = {
  "docs.scanSource": comesLater(),
  "docs.replacePreview": comesLater(),
  "docs.replaceFile": comesLater(),
  "docs.editPagesPreview": comesLater(),
  "docs.replaceFilePages": comesLater(),
};
