/*
 * Serves the archive and export functions from the moment the module loads; the exported type
 * comes from the same table, so callers' types follow it.
 */
import { serveCalls } from "../../../platform/BackgroundCalls.ts";
import { nameExportedFiles } from "./nameExportedFiles.ts";
import { writeOfficeTitle } from "./officeTitle.ts";
import { extractZipToDir, readZipBuffer } from "./unzip.ts";
import { writeZipEntries } from "./writeZipEntries.ts";

export type ZipProcess = typeof functions;

const functions = { readZipBuffer, extractZipToDir, writeZipEntries, writeOfficeTitle, nameExportedFiles };

void serveCalls(functions);
