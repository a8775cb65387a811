import { defineConfig } from "vitest/config";

// The tests have a screen and a network of their own, whatever those of the computer are.
const DESKTOP = ["WAYLAND_DISPLAY", "XDG_CURRENT_DESKTOP", "XDG_SESSION_TYPE"];
const PROXIES = ["ALL_PROXY", "HTTPS_PROXY", "HTTP_PROXY", "NO_PROXY"];
for (const name of [...DESKTOP, ...PROXIES, ...PROXIES.map((proxy) => proxy.toLowerCase())]) {
  delete process.env[name];
}

export default defineConfig({
  test: {
    // What fails, with its output, and the closing lines. On a terminal dots show how far the run is.
    reporters: process.stdout.isTTY ? "dot" : "minimal",
    silent: "passed-only",
    execArgv: ["--disable-warning=ExperimentalWarning"],
    expect: { poll: { timeout: 15_000 } },
    projects: [
      {
        test: {
          name: "unit",
          include: ["{shell,src,testing,scripts}/**/*.test.ts"],
          exclude: ["**/*.app.test.ts"],
          // Many write to the disk for real, which takes its time on a busy machine.
          testTimeout: 120_000,
          hookTimeout: 120_000,
          unstubGlobals: true,
          restoreMocks: true,
        },
      },
      {
        // Each of these starts the real application, so few run side by side.
        test: {
          name: "application",
          // After the unit tests; two projects with limits of their own cannot run side by side.
          sequence: { groupOrder: 1 },
          include: ["testing/**/*.app.test.ts"],
          globalSetup: "testing/servePages.ts",
          testTimeout: 60_000,
          hookTimeout: 60_000,
          maxWorkers: 3,
        },
      },
    ],
  },
});
