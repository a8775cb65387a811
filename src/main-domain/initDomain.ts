import { ensureDesktopBackupDir } from "./backupCommands.ts";
import { database, groupManager, installBackupFolder } from "./services.ts";

let backupFolderReady: Promise<void> | null = null;

// The daily backup waits for the folder too: the databases can start before any command prepared it.
installBackupFolder(prepareBackupFolder);

/** What nearly every command awaits first. Each step runs once per process and costs nothing afterwards. */
export async function initDomain(): Promise<true> {
  await groupManager.migrateFromV1();
  await prepareBackupFolder();
  await database.init();
  return true;
}

/** A folder that cannot be made is not tried again here; the backup commands prepare it on their own. */
function prepareBackupFolder() {
  backupFolderReady ??= ensureDesktopBackupDir().then(
    () => {},
    (error: Error) => console.warn("[backups] pre-init dir setup failed (non-fatal):", error.message),
  );
  return backupFolderReady;
}
