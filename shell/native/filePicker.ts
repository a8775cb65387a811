import { constants } from "node:fs";
import { access, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import { CHANNELS } from "../bridge/channels.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import { readStateFile, writeStateFile } from "../startup/stateFile.ts";

const DOCUMENTS = {
  name: "Документы",
  extensions:
    "pdf doc docx txt md rtf odt ods odp xls xlsx ppt pptx csv png jpg jpeg webp gif tif tiff heic".split(
      " ",
    ),
};
const ARCHIVES = { name: "Архивы", extensions: ["zip"] };
const ALL_FILES = { name: "Все файлы", extensions: ["*"] };

/** A disk or network share that does not answer by then counts as gone. */
const FOLDER_CHECK_MS = 2000;

const log = (text: string) => diagFileLog("pick", text);

/** Lets pages ask the user for files. Every failure answers an empty list, and the log says why. */
export function installFilePicker(shell: DesktopShell) {
  const stateFile = join(shell.folder("userData"), "picker-state.json");

  async function pick(pageId: number, wanted: typeof DOCUMENTS) {
    const folder = await safePickDefaultPath(readStateFile(stateFile)?.lastDir);
    log(`open defaultPath=${folder ?? "(нет)"}`);
    // Over the window that asked, since the main one may be minimised.
    const asking = shell.windows().find(({ page }) => page.id === pageId);
    const paths = await asking?.page.openFileDialog({
      title: "Загрузить документы",
      folder,
      filters: [wanted, ALL_FILES],
    });
    const first = paths?.[0];
    if (!paths || first === undefined) {
      log("canceled (окно закрыто без выбора)");
      return [];
    }
    writeStateFile(stateFile, { lastDir: dirname(first) });
    log(`ok ${paths.length} файл(ов): ${paths.join(", ")}`);
    return paths.map((path) => ({ path }));
  }

  shell.handle(CHANNELS.pickFiles, ({ archivesFirst }, pageId) =>
    pick(pageId, archivesFirst ? ARCHIVES : DOCUMENTS).catch((error: Error) => {
      log(`FAILED: ${error.message}`);
      return [];
    }),
  );
}

/** The folder of the last pick, unless it has gone: with such a folder the dialog fails without showing. */
async function safePickDefaultPath(lastDir: unknown) {
  if (typeof lastDir !== "string" || lastDir === "") return undefined;
  const isReadableFolder = async () => {
    await access(lastDir, constants.R_OK);
    return (await stat(lastDir)).isDirectory();
  };
  const isThere = await Promise.race([
    isReadableFolder().catch(() => false),
    sleep(FOLDER_CHECK_MS, false, { ref: false }),
  ]);
  if (isThere) return lastDir;
  log(`lastDir недоступен, открываю без него: ${lastDir}`);
  return undefined;
}
