/*
 * Exercises backups through a domain started on a temporary folder, so names, saved preferences
 * and file contents come from real files. One test follows a backup from an empty database to a
 * corrupted copy; the other checks that work queued behind a restore waits for it.
 */
import { writeFileSync } from "node:fs";
import { setTimeout } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import { startDomain } from "../../../../testing/startDomain.ts";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";

beforeEach(() => {
  for (const level of ["log", "warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

test("an update is preceded by a backup as soon as there is something to lose", async () => {
  const { backups, backupFolder, backupPreview, contactBook, preferences } = await startDomain(
    temporaryFolder(),
  );
  expect(await backups.createPreUpdateBackup()).toEqual({ skipped: true, reason: "no_data" });

  await contactBook.createOrganization({ name: "Ромашка", phones: ["+7 900 000-00-00"] });
  // Without fromVersion the name gets v0, and isReinstall adds its suffix after the versions.
  await backups.createPostInstallBackup({ toVersion: "13", isReinstall: true });
  // Has to come after the post-install backup: each of them overwrites lastBackupMeta, which is
  // expected below to describe this one.
  await backups.createPreUpdateBackup({ fromVersion: "12", toVersion: "13" });
  const [backup] = await backupFolder.listBackupsByCategory("pre_update");
  expect(backup?.fileName).toMatch(/^qel_backup_pre_update_v12_to_v13_\d{8}_\d{6}_\d{3}\.db$/);
  expect(await preferences.getLastBackupMeta()).toMatchObject({
    uri: backup?.uri,
    from_version: "12",
    type: "pre_update",
  });
  const [afterInstall] = await backupFolder.listBackupsByCategory("post_install");
  expect(afterInstall?.fileName).toMatch(/^qel_backup_post_install_v0_to_v13_reinstall_\d{8}_/);

  const uri = backup?.uri ?? "";
  expect(await backupPreview.peekBackup(uri)).toMatchObject({ organizations: 1, organizationPhones: 1 });
  // Node takes a string as a plain path, so the scheme has to go.
  writeFileSync(uri.replace("file://", ""), "no database".repeat(100));
  await expect(backupPreview.peekBackup(uri)).rejects.toThrow("Backup file is corrupted: ");
});

test("while a backup is restored none is made or cleared away", async () => {
  const { backups } = await startDomain(temporaryFolder());
  const steps: string[] = [];
  await Promise.all([
    backups.duringRestore(async () => {
      // Leaves the other two time to overtake the restore if they did not wait in the same queue.
      await setTimeout(50);
      steps.push("restored");
    }),
    backups.purgeOldExcept("").then(() => steps.push("purged")),
    backups.createBackup().then(() => steps.push("made")),
  ]);
  // The purge queues at once, while createBackup first awaits renewRows, so it comes last.
  expect(steps).toEqual(["restored", "purged", "made"]);
});
