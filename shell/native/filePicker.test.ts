/*
 * Calls the picker's handler as a page would and checks what the dialog was given, what the page
 * gets back and what the log says. The log and the remembered folder are files below a temporary
 * folder, made anew for each test, so the order of picks within one test matters.
 */
import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { setDiagLogFolder } from "../../src/domain/services/diagFileLog.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { type FakeAppPage, FakeShell } from "../desktop/FakeShell.ts";
import { installFilePicker } from "./filePicker.ts";

let shell: FakeShell;
let page: FakeAppPage;
let chosen: string;
const pick = ({ archivesFirst = false } = {}) =>
  shell.invoke("dialog:open-files", { archivesFirst }, page.id);
/**
 * Only the length of the sample prefix counts: it cuts the time and the tag off each line,
 * whatever the real time was.
 */
const logged = () =>
  readFileSync(join(shell.folder("userData"), "korvan-main.log"), "utf8")
    .split("\n")
    .map((line) => line.slice("2026-12-31T00:00:00.000Z [pick] ".length));

beforeEach(() => {
  shell = new FakeShell({ folder: temporaryFolder() });
  chosen = join(shell.folder("downloads"), "a.pdf");
  setDiagLogFolder(shell.folder("userData"));
  installFilePicker(shell);
  const size = { width: 1, height: 1, title: "" };
  shell.createWindow(size);
  // A pop-out asks, and its own window waits for the answer.
  page = shell.createWindow(size).page;
});

test("the dialog opens where the last pick was, as long as that folder is there", async () => {
  page.chosenFiles = [chosen, "/b.pdf"];
  // The first pick has no remembered folder. It stores that of the first file only, which does not
  // exist until mkdirSync below, so the second dialog opens without a folder as well and just the
  // third gets one.
  expect(await pick()).toEqual([{ path: chosen }, { path: "/b.pdf" }]);
  await pick();
  mkdirSync(shell.folder("downloads"));
  await pick();

  expect(page.fileDialogs.map(({ folder }) => folder)).toEqual([
    undefined,
    undefined,
    shell.folder("downloads"),
  ]);
  expect(logged().slice(0, 4)).toEqual([
    "open defaultPath=(нет)",
    `ok 2 файл(ов): ${chosen}, /b.pdf`,
    `lastDir недоступен, открываю без него: ${shell.folder("downloads")}`,
    "open defaultPath=(нет)",
  ]);
});

test.each([
  { chosenFiles: [], line: "canceled (окно закрыто без выбора)" },
  { chosenFiles: new Error("no portal"), line: "FAILED: no portal" },
])("no files: $line", async ({ chosenFiles, line }) => {
  page.chosenFiles = chosenFiles;
  expect(await pick()).toEqual([]);
  expect(logged()[1]).toBe(line);
});

test("whoever wants an archive sees archives", async () => {
  await pick();
  await pick({ archivesFirst: true });
  // The wanted kind comes first in the list of filters, and the one for all files stays behind it.
  const shown = page.fileDialogs.map(({ filters }) => filters.map(({ name }) => name));
  expect(shown).toEqual([
    ["Документы", "Все файлы"],
    ["Архивы", "Все файлы"],
  ]);
});
