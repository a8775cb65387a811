import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { setDiagLogFolder } from "../../src/domain/services/diagFileLog.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { FakeShell } from "../desktop/FakeShell.ts";
import { WindowRegistry } from "../windows/WindowRegistry.ts";
import { installFilePicker } from "./filePicker.ts";

let shell: FakeShell;
let chosen: string;
const pick = () => shell.invoke("dialog:open-files", undefined, shell.windows()[0]?.page.id ?? 0);
const logged = () =>
  readFileSync(join(shell.folder("userData"), "korvan-main.log"), "utf8")
    .split("\n")
    .map((line) => line.slice("2026-12-31T00:00:00.000Z [pick] ".length));

beforeEach(() => {
  shell = new FakeShell({ folder: temporaryFolder() });
  chosen = join(shell.folder("downloads"), "a.pdf");
  setDiagLogFolder(shell.folder("userData"));
  installFilePicker(shell, new WindowRegistry());
  // A pop-out that outlived the main window.
  shell.createWindow({ width: 1, height: 1, title: "" });
});

test("the dialog opens where the last pick was, as long as that folder is there", async () => {
  shell.openFileAnswer = { cancelled: false, paths: [chosen, "/b.pdf"] };
  expect(await pick()).toEqual([{ path: chosen }, { path: "/b.pdf" }]);
  await pick();
  mkdirSync(shell.folder("downloads"));
  await pick();

  expect(shell.openFileRequests.map(({ options }) => options.folder)).toEqual([
    undefined,
    undefined,
    shell.folder("downloads"),
  ]);
  expect(shell.openFileRequests[0]?.parent).toBe(shell.windows()[0]);
  expect(logged().slice(0, 4)).toEqual([
    "open defaultPath=(нет)",
    `ok 2 файл(ов): ${chosen}, /b.pdf`,
    `lastDir недоступен, открываю без него: ${shell.folder("downloads")}`,
    "open defaultPath=(нет)",
  ]);
});

test.each([
  { answer: { cancelled: true, paths: [] }, line: "canceled (окно закрыто без выбора)" },
  { answer: new Error("no portal"), line: "FAILED: no portal" },
])("no files: $line", async ({ answer, line }) => {
  shell.openFileAnswer = answer;
  expect(await pick()).toEqual([]);
  expect(logged()[1]).toBe(line);
});
