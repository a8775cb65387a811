/*
 * Checks that the name of a file alone tells the kind and the time of a backup, and that
 * formatting a time yields the very stamp that parsing reads.
 */
import { expect, test } from "vitest";
import {
  formatTimestamp,
  getCategoryFromFileName,
  isMainFile,
  parseDateFromFileName,
} from "./backupNames.ts";

/**
 * Months count from 0, so the 2 is March and stands as 03 in the names.
 */
const moment = new Date(2026, 2, 14, 9, 30, 5, 42);

// A kind is found by its name between underscores, so the added "reinstall" leaves post_install as
// it is. Without a stamp the date is that of 1970.
test.each([
  { fileName: "qel_backup_20260314_093005_042.db", category: "untagged", date: moment },
  { fileName: "qel_backup_auto_20260314_093005_042.db", category: "auto", date: moment },
  {
    fileName: "qel_backup_pre_update_v12_to_v13_20260314_093005_042.db",
    category: "pre_update",
    date: moment,
  },
  {
    fileName: "qel_backup_post_install_v0_to_v13_reinstall_20260314_093005_042.db",
    category: "post_install",
    date: moment,
  },
  { fileName: "qel_backup_copy.db", category: "untagged", date: new Date(0) },
])("$fileName is $category", ({ fileName, category, date }) => {
  expect(isMainFile(fileName)).toBe(true);
  expect(getCategoryFromFileName(fileName)).toBe(category);
  expect(parseDateFromFileName(fileName)).toEqual(date);
});

test("the time stamp is local time, and companions are no backups of their own", () => {
  expect(formatTimestamp(moment)).toBe("20260314_093005_042");
  expect(isMainFile("qel_backup_20260314_093005_042_group_abc.db")).toBe(false);
});
