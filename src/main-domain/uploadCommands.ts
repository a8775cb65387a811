import { comesLater } from "./comesLater.ts";

/** Files on their way to the group's server. */
export const UPLOAD_COMMANDS = {
  "docs.uploadFiles": comesLater(),
  "docs.suggestNames": comesLater(),
  "docs.uploadsState": comesLater(),
  "docs.retryFailedUploads": comesLater(),
  "docs.updateUploadTitle": comesLater(),
  "docs.deleteUpload": comesLater(),
};
