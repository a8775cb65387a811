/*
 * Runs the dialog against small shell scripts that take the place of zenity and kdialog in a
 * folder of their own. Each script first writes down its arguments, so a test can check the answer
 * as well as the words behind it. The desktop is set to KDE before each test, so kdialog is tried
 * first and zenity after it.
 */
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { showSystemFileDialog } from "./systemFileDialog.ts";

const options = {
  title: "Загрузить документы",
  folder: "/home/Анна Б",
  filters: [
    { name: "Документы", extensions: ["pdf", "doc"] },
    { name: "Все файлы", extensions: ["*"] },
  ],
};

let folder: string;

/** A desktop with these programs alone; each keeps the words that it was called with. */
function install(programs: Record<string, string>) {
  for (const [name, script] of Object.entries(programs)) {
    const file = join(folder, name);
    // One argument goes on each line, and a later call overwrites the file. With PATH reduced to
    // this folder, the scripts must get by with what the shell has built in.
    writeFileSync(file, `#!/bin/sh\nprintf '%s\\n' "$@" > '${folder}/asked'\n${script}`);
    chmodSync(file, 0o755);
  }
}
const asked = () => readFileSync(join(folder, "asked"), "utf8").split("\n");
const show = (signal = new AbortController().signal, onOpen = () => {}) =>
  showSystemFileDialog(options, { signal, onOpen });

beforeEach(() => {
  folder = join(temporaryFolder(), "bin");
  mkdirSync(folder);
  // This hides xprop too, so no owner window is found and no `--attach` is passed.
  vi.stubEnv("PATH", folder);
  vi.stubEnv("XDG_CURRENT_DESKTOP", "KDE");
  return () => vi.unstubAllEnvs();
});

/** What the real programs print, and how they end. */
const zenity = {
  choose: `
    for word; do case "$word" in --separator=*) separator="\${word#--separator=}";; esac; done
    printf '%s\n' "/a b.pdf\${separator}/c.pdf"`,
  cancel: `exit "\${ZENITY_CANCEL:-1}"`,
  close: `exit "\${ZENITY_ESC:-1}"`,
  fail: "echo 'cannot open display: ' >&2; exit 1",
  /** In a session without a language it takes Russian words for an unknown option. */
  chooseInRussian: `[ "$LC_ALL" = C.UTF-8 ] || exit 255; echo /a.pdf`,
};
/**
 * A failure ends by a signal here, because exit code 1 would count as cancelled and zenity would
 * never be asked.
 */
const kdialog = {
  choose: "echo '/k b.pdf'; echo /k.pdf",
  cancel: "exit 1",
  fail: "echo 'could not connect to display' >&2; kill -ABRT $$",
};

// An empty list ends the search, while null moves on to the next program. So a cancelled kdialog
// gives [] although zenity would choose. A cancelled zenity must exit with the 10 it gets through
// ZENITY_CANCEL: its default 1 would count as a failure.
test.each([
  { what: "zenity alone", programs: { zenity: zenity.choose }, paths: ["/a b.pdf", "/c.pdf"] },
  {
    what: "both",
    programs: { zenity: zenity.choose, kdialog: kdialog.choose },
    paths: ["/k b.pdf", "/k.pdf"],
  },
  { what: "zenity, cancelled", programs: { zenity: zenity.cancel }, paths: [] },
  { what: "zenity, closed", programs: { zenity: zenity.close }, paths: [] },
  { what: "both, cancelled", programs: { kdialog: kdialog.cancel, zenity: zenity.choose }, paths: [] },
  {
    what: "zenity and no language",
    programs: { zenity: zenity.chooseInRussian, locale: "echo ANSI_X3.4-1968" },
    paths: ["/a.pdf"],
  },
  {
    what: "both, one without a display",
    programs: { kdialog: kdialog.fail, zenity: zenity.choose },
    paths: ["/a b.pdf", "/c.pdf"],
  },
  { what: "both without a display", programs: { kdialog: kdialog.fail, zenity: zenity.fail }, paths: null },
  { what: "neither", programs: {}, paths: null },
] as { what: string; programs: Record<string, string>; paths: string[] | null }[])(
  "a desktop with $what: $paths",
  async ({ programs, paths }) => {
    vi.spyOn(console, "warn").mockImplementation(() => {});
    install(programs);
    expect(await show()).toEqual(paths);
  },
);

test("thousands of files can be chosen at once", async () => {
  // Each path takes over 200 bytes in UTF-8, so 6000 of them exceed the 1 MiB that execFile
  // accepts by default.
  const paths = Array.from({ length: 6000 }, (_, index) => `/${"скан".repeat(25)} ${index}.pdf`);
  install({ zenity: `echo '${paths.join("\n")}'` });
  expect(await show()).toEqual(paths);
});

test("both programs get title, folder and filters for names in capitals too", async () => {
  install({ zenity: "" });
  await show();
  expect(asked()).toEqual(
    expect.arrayContaining([
      "--title=Загрузить документы",
      "--filename=/home/Анна Б/",
      "--file-filter=Документы | *.pdf *.PDF *.doc *.DOC",
      "--file-filter=Все файлы | *",
    ]),
  );
  // The zenity script is still there, but kdialog goes first and its empty output already counts
  // as an answer.
  install({ kdialog: "" });
  await show();
  expect(asked()).toEqual(
    expect.arrayContaining([
      "Загрузить документы",
      "/home/Анна Б",
      "Документы (*.pdf *.PDF *.doc *.DOC)|Все файлы (*)",
    ]),
  );
});

test("a dialog that is called off closes and counts as cancelled", async () => {
  // Loops until it is killed, so the test can end only through the signal.
  install({ zenity: "while :; do :; done" });
  const stop = new AbortController();
  expect(await show(stop.signal, () => stop.abort())).toEqual([]);
});
