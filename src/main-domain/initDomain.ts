import { withWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import {
  backupFolder,
  backupRestore,
  backups,
  dailyBackup,
  database,
  groupManager,
  lostGroups,
  uploadsQueue,
} from "./services.ts";

/**
 * What nearly every command awaits first. Each step runs once per process and costs nothing afterwards. What it
 * starts belongs to no group, whichever group's command comes first.
 */
export function initDomain(): Promise<true> {
  return withWindowGroup(null, async () => {
    await backupRestore.completeInterrupted();
    await groupManager.migrateFromV1();
    await backupFolder.ensureBackupDirBeforeAutoBackup();
    await database.init();
    uploadsQueue.start();
    backups.renewCredentials().catch(() => {});
    // The first screen needs nothing of them.
    groupManager.markData().catch(() => {});
    dailyBackup.autoBackup();
    void lostGroups.look();
    return true;
  });
}
