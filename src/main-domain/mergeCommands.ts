import { comesLater } from "./comesLater.ts";

/** Making one document of several photos, scans and PDF pages. */
export const MERGE_COMMANDS = {
  "docs.previewMerge": comesLater(),
  "docs.ocrPdfPage": comesLater(),
  "docs.rotatePageOcr": comesLater(),
  "docs.readFileBase64": comesLater(),
  "docs.uploadMerged": comesLater(),
  "docs.saveMergeDraft": comesLater(),
  "docs.loadMergeDraft": comesLater(),
  "docs.clearMergeDraft": comesLater(),
};
