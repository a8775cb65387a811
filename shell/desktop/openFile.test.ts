import { chmodSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { openPath, showItemInFolder } from "./openFile.ts";

test.skipIf(process.platform === "win32")(
  "the system's tools open files and show where they lie",
  async () => {
    const tools = temporaryFolder();
    vi.stubEnv("PATH", tools);
    const calls = join(tools, "calls");
    const writeTool = (name: string, code: number) => {
      writeFileSync(
        join(tools, name),
        `#!/bin/sh\nfor last; do :; done\necho "${name} $last" >> ${calls}\nexit ${code}\n`,
      );
      chmodSync(join(tools, name), 0o755);
    };
    await expect(openPath("/a.pdf")).rejects.toThrow("spawn error: spawn xdg-open ENOENT");

    writeTool("xdg-open", 0);
    await openPath("/Акт, май.pdf");
    // Without a file manager that can select a file, its folder is shown.
    writeTool("dbus-send", 1);
    await showItemInFolder("/downloads/a.pdf");
    expect(readFileSync(calls, "utf8").split("\n")).toEqual([
      "xdg-open /Акт, май.pdf",
      "dbus-send string:",
      "xdg-open /downloads",
      "",
    ]);

    writeTool("xdg-open", 3);
    await expect(openPath("/a.pdf")).rejects.toThrow("в системе нет подходящей программы");
  },
);
