/*
 * Hands each line to `diagFileLog` under the fixed label "docs-upload".
 */
import { diagFileLog } from "../diagFileLog.ts";

export const docsUploadLog = (line: string) => diagFileLog("docs-upload", line);
