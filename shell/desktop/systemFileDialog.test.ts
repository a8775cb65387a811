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
  vi.stubEnv("PATH", folder);
  vi.stubEnv("XDG_CURRENT_DESKTOP", "KDE");
  return () => vi.unstubAllEnvs();
});

test.each([
  { programs: { zenity: "echo '/a b.pdf'; echo /c.pdf" }, paths: ["/a b.pdf", "/c.pdf"] },
  { programs: { zenity: "echo /a.pdf", kdialog: "echo /k.pdf" }, paths: ["/k.pdf"] },
  { programs: { kdialog: "exit 1" }, paths: [] },
  { programs: {}, paths: null },
] as { programs: Record<string, string>; paths: string[] | null }[])(
  "$programs lets the user choose $paths",
  async ({ programs, paths }) => {
    install(programs);
    expect(await show()).toEqual(paths);
  },
);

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

test("a dialog that is called off closes and counts as cancelled, one that fails is a failure", async () => {
  install({ zenity: "while :; do :; done" });
  const stop = new AbortController();
  expect(await show(stop.signal, () => stop.abort())).toEqual([]);
  install({ zenity: "echo no display >&2; exit 5" });
  await expect(show()).rejects.toThrow("zenity: no display");
});
