/*
 * Runs one export from start to download with a faked bridge and fake timers. The group on view
 * changes midway, and the recorded commands show that no status is asked for until it is back.
 */
import { expect, onTestFinished, test, vi } from "vitest";

test("an archive waits while the window shows another group, whose server knows nothing of it", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const calls: string[] = [];
  let status = "running";
  const answers: Record<string, unknown> = {
    "docs.exportStart": { jobId: "7", count: 2 },
    "docs.exportDownload": { filename: "Архив.zip" },
  };
  const domain = async (command: string) => {
    calls.push(command);
    return answers[command] ?? { status };
  };
  vi.stubGlobal("window", { desktop: { domain, reportActiveGroup: () => {} } });
  const { reportActiveGroup } = await import("../lib/desktopBridge.ts");
  const { createExport } = await import("./useExport.ts");

  reportActiveGroup("sales");
  const { start, getNote } = createExport("sales");
  const started = start();
  await vi.advanceTimersByTimeAsync(1000);
  reportActiveGroup("logistika");
  status = "done";
  // Ten minutes are twice the five that an unanswered job is given. Each round spent on another
  // group renews answeredAt, so the wait neither fails nor asks, though the status is already
  // "done".
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(calls).toEqual(["docs.exportStart", "docs.exportStatus"]);
  reportActiveGroup("sales");
  await vi.advanceTimersByTimeAsync(3000);
  await started;
  expect(getNote()).toBe("Скачано в Загрузки: Архив.zip");
});
