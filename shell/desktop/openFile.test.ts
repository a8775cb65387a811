/*
 * Runs `openPath` and `showItemInFolder` against small shell scripts that take the place of the
 * system's tools. Each script logs its name and last argument, then ends as the step at hand
 * needs; later steps overwrite earlier scripts.
 */
import { chmodSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { openPath, showItemInFolder } from "./openFile.ts";

test.skipIf(process.platform === "win32")(
  "the system's tools open files and show where they lie",
  async () => {
    const tools = temporaryFolder();
    // Only this folder is searched, so a tool is missing until it is written, and the scripts name
    // `/bin/sleep` in full.
    vi.stubEnv("PATH", tools);
    onTestFinished(() => void vi.useRealTimers());
    const calls = join(tools, "calls");
    const writeTool = (name: string, end: string) => {
      // The empty loop leaves the last argument in `last`; for `dbus-send` that is the bare
      // `string:`.
      writeFileSync(
        join(tools, name),
        `#!/bin/sh\nfor last; do :; done\necho "${name} $last" >> ${calls}\n${end}\n`,
      );
      chmodSync(join(tools, name), 0o755);
    };
    await expect(openPath("/a.pdf")).rejects.toThrow("spawn error: spawn xdg-open ENOENT");

    writeTool("xdg-open", "exit 0");
    expect(await openPath("/Акт, май.pdf")).toBe(true);
    // Without a file manager that can select a file, its folder is shown.
    writeTool("dbus-send", "exit 1");
    await showItemInFolder("/downloads/a.pdf");
    expect(readFileSync(calls, "utf8").split("\n")).toEqual([
      "xdg-open /Акт, май.pdf",
      "dbus-send string:",
      "xdg-open /downloads",
      "",
    ]);

    writeTool("xdg-open", "exit 3");
    await expect(openPath("/a.pdf")).rejects.toThrow("в системе нет подходящей программы");

    // Some systems keep the tool running as long as the program that it has started.
    writeTool("xdg-open", "exec /bin/sleep 1");
    // Faked before the call, so that a time limit set during it obeys the test's clock.
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    const opening = openPath("/a.pdf");
    vi.advanceTimersByTime(4000);
    expect(await opening).toBe(false);
  },
);
