/*
 * Plays the life of an updater, with its checks, downloads, quits and further starts, against a
 * local service and a fake shell over a temporary folder. `startUpdater` sets all of it up, and
 * the tests steer the service through offerUpdate and `service.switches`. What the updater did is
 * read from outside: from its events and percentages, from the files in the folder, and from
 * `starts`, to which a small script writes when it is run as the installer or the application.
 * `startAgain` builds another shell and updater over the same folder, as after a restart.
 */
import { createHash } from "node:crypto";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { offerUpdate } from "../../testing/service/updates.ts";
import { loadDomain } from "../../testing/startDomain.ts";
import { startTrustedService } from "../../testing/startTrustedService.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { FakeShell } from "../desktop/FakeShell.ts";

beforeEach(() => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

/** The updater of build 133, on a computer that keeps its files between starts. */
async function startUpdater({
  platform = "linux",
  build = 133,
  folder = temporaryFolder(),
  isInstalled = false,
} = {}) {
  const service = await startTrustedService();
  // Stubbed before the bridge is imported below, so that values which its modules may read while
  // loading are these as well.
  vi.stubEnv("KORVAN_APP_VERSION", "0.2.3");
  vi.stubEnv("KORVAN_APP_BUILD", String(build));
  vi.stubEnv("KORVAN_PLATFORM", platform);
  vi.stubEnv("KORVAN_UPDATE_HOST", service.origin);
  vi.stubEnv("KORVAN_UPDATE_STALL_MS", "5000");
  const { dispatch } = await loadDomain(folder);
  const { createUpdaterBridge } = await import("./createUpdaterBridge.ts");

  mkdirSync(join(folder, "userData"), { recursive: true });
  // These lists lie outside `start`, so the events of all starts in one test end up together, and
  // a test that wants only the latest has to empty them first.
  const events: string[] = [];
  const percents: number[] = [];
  // An object, because the updater asks anew each time and a test changes the answer in between.
  const meeting = { isOpen: false };
  const start = () => {
    const shell = new FakeShell({
      folder,
      platform: platform as NodeJS.Platform,
      appVersion: "0.2.3",
      isInstalled,
      executable: program(join(folder, "korvan")),
    });
    const updater = createUpdaterBridge({
      shell,
      dispatch,
      // Progress goes to `percents` alone, so that the list of events can be compared exactly. An
      // event with a text becomes one string, such as "error: " followed by the message.
      sendEvent(kind, payload) {
        if ("percent" in payload) percents.push(payload.percent);
        else events.push("message" in payload ? `${kind}: ${payload.message}` : kind);
      },
      isInConference: () => meeting.isOpen,
    });
    return { shell, updater };
  };
  const inUserData = (name: string) => join(folder, "userData", name);
  return {
    ...start(),
    startAgain: start,
    service,
    dispatch,
    events,
    percents,
    meeting,
    folder,
    inUserData,
    // Throws as long as the folder isn't there, so it can be asked only after a download or after
    // the test has made the folder.
    downloads: () => readdirSync(join(folder, "downloads")),
    starts: () => readIfThere(join(folder, "starts")),
  };
}

/** Plays the installer, or the application itself: notes its arguments. */
function program(path: string) {
  writeFileSync(path, SCRIPT);
  chmodSync(path, 0o755);
  return path;
}
/**
 * The script goes to its own folder, and one up if that is `downloads`, so the installer and the
 * application write to the same `starts`. Each run appends its arguments as one line; a run
 * without arguments appends an empty one.
 */
const SCRIPT =
  '#!/bin/sh\ncd "$(dirname "$0")"; case $PWD in */downloads) cd ..;; esac; echo "$@" >> starts\n';

const readIfThere = (path: string) => (existsSync(path) ? readFileSync(path, "utf8") : "");

const REFUSED = "Ссылка обновления отклонена: недоверенный адрес";
const BROKEN = "Не удалось скачать — нет соединения с сервером обновлений. Проверьте интернет.";
const TOO_LARGE = "Файл обновления больше, чем объявил сервер, — скачивание остановлено";
const DAMAGED = "Контрольная сумма файла не совпала — скачивание повреждено";

test("a check tells what it has found, and one that fails forgets the offer before", async () => {
  const { updater, service, events, dispatch } = await startUpdater();
  // One flat list of the status, the error and the events of this check alone, so that a single
  // comparison covers the answer and its messages.
  const check = async () => {
    events.length = 0;
    const { status, error } = await updater.checkNow({ manual: true });
    return [status, error, ...events];
  };
  service.switches.push({ match: "/manifest/", status: 204 });
  expect(await check()).toEqual(["no-data", null, "check-result"]);
  offerUpdate(service);
  expect(await check()).toEqual(["available", null, "check-result", "available"]);
  expect(service.log.at(-1)?.headers["user-agent"]).toBe("Korvan/0.2.3 Updater (linux)");
  service.switches.unshift({ match: "/manifest/", status: 500 });
  expect(await check()).toEqual(["error", "manifest HTTP 500", "check-result"]);
  // The failed check has dropped the offer, and the service still answers 500 when the download
  // looks for one itself.
  await expect(updater.downloadAndInstall()).rejects.toThrow("Нет манифеста обновления");
  expect(await dispatch("updates.isStartupCheckDue")).toEqual({ due: false });
  // One byte over the limit: 1024 * 1024 + 1 = 1,048,577.
  service.switches.unshift({ match: "/manifest/", status: 200, body: " ".repeat(1024 * 1024 + 1) });
  expect(await check()).toEqual([
    "error",
    expect.stringContaining("more than 1048576 bytes"),
    "check-result",
  ]);
  service.switches.unshift({
    match: "/manifest/",
    status: 302,
    headers: { Location: "https://elsewhere.example/" },
  });
  expect(await check()).toEqual(["error", expect.stringContaining("redirected"), "check-result"]);

  // Whoever joins a check that runs gets its answer, and no event of his own.
  offerUpdate(service);
  events.length = 0;
  // The first call starts the check and isn't manual, so only `available` is announced; a manual
  // one would have added `check-result`. The second call joins it and gets the very same object.
  const [first, second] = await Promise.all([updater.checkNow(), updater.checkNow({ manual: true })]);
  expect([first === second, ...events]).toEqual([true, "available"]);
});

test("a download that fails leaves the good file, and the next try brings the new one", async () => {
  const { updater, service, events, percents, folder, downloads } = await startUpdater();
  const content = Buffer.alloc(3_000_000, "installer");
  offerUpdate(service, { content });
  // After a check that found nobody the download looks for the offer itself.
  service.switches.unshift({ match: "/manifest/", times: 1, status: 503 });
  await updater.checkNow();
  const name = "korvan-desktop-0.2.4-build134.deb";
  mkdirSync(join(folder, "downloads"));
  // This is the name under which the download will be stored, so each failure below can show that
  // the file already there stays as it is.
  writeFileSync(join(folder, "downloads", name), "an earlier file");

  for (const [fault, message] of [
    [{ status: 200, body: content, fault: "drop-in-body" }, BROKEN],
    [
      { status: 200, body: content, fault: "stall-in-body" },
      "Скачивание остановилось — данные перестали приходить. Проверьте интернет и попробуйте ещё раз.",
    ],
    [{ status: 200, body: "something else" }, DAMAGED],
    [{ status: 200, body: Buffer.alloc(content.length + 105 * 1024 ** 2) }, TOO_LARGE],
    [{ status: 302, headers: { Location: "https://elsewhere.example/korvan.deb" } }, REFUSED],
    [{ status: 503 }, "Сервер обновлений вернул ошибку (503). Попробуйте позже."],
  ] as const) {
    // Each fault is used up by one request. After the last row the offer's own answer is in force
    // again, and the download succeeds.
    service.switches.unshift({ match: "/updates/", times: 1, ...fault });
    // Not awaited yet, so that the state can be read while the download runs.
    const download = updater.downloadAndInstall();
    expect(await updater.getState()).toMatchObject({ downloading: true });
    await expect(download).rejects.toThrow(message);
    expect(events.at(-1)).toBe(`error: ${message}`);
    // The unfinished file has to be gone too, so the earlier one is all that the folder holds.
    expect(downloads()).toEqual([name]);
    expect(readFileSync(join(folder, "downloads", name), "utf8")).toBe("an earlier file");
  }

  percents.length = 0;
  const path = join(folder, "downloads", name);
  expect(await updater.downloadAndInstall()).toEqual({ ok: true, path });
  expect(events.slice(-2)).toEqual(["verifying", "downloaded"]);
  expect(percents.at(-1)).toBe(100);
  // The sorted copy equals the list only if the percentage has not gone back at some point.
  expect(percents).toEqual(percents.toSorted((a, b) => a - b));
  expect(readFileSync(path).equals(content)).toBe(true);
  // What is here is not fetched again.
  const requests = service.log.length;
  await updater.downloadAndInstall();
  expect(service.log.length).toBe(requests);
});

test("an offer of some hours ago is looked for anew, and counts as long as nobody answers", async () => {
  const { updater, service, folder } = await startUpdater();
  const file = (name: string) => ({ ok: true, path: join(folder, "downloads", name) });
  // Without fake timers this moves only the date, so requests and their timeouts go on in real
  // time. The hours add up over the test.
  const laterBy = (hours: number) => vi.setSystemTime(Date.now() + hours * 60 * 60 * 1000);
  onTestFinished(() => void vi.useRealTimers());
  offerUpdate(service);
  await updater.checkNow();

  service.switches.length = 0;
  offerUpdate(service, { build_number: 135 });
  laterBy(2);
  // The check found build 134, but two hours later the download asks again and gets 135.
  expect(await updater.downloadAndInstall()).toEqual(file("korvan-desktop-0.2.4-build135.deb"));
  await service.goAway();
  laterBy(2);
  // The service is gone, so the offer of 135 still counts, and its file is already here.
  expect(await updater.downloadAndInstall()).toEqual(file("korvan-desktop-0.2.4-build135.deb"));
  expect(await updater.getState()).toMatchObject({ decision: { status: "available" } });

  await service.comeBack();
  offerUpdate(service, { build_number: 136 });
  // The clock hasn't moved since the last download, yet 136 is found: a look that got no answer
  // doesn't make the old offer fresh.
  expect(await updater.downloadAndInstall()).toEqual(file("korvan-desktop-0.2.4-build136.deb"));
  offerUpdate(service, { version: "0.2.3", build_number: 133 });
  laterBy(2);
  // The service now names the running build, so there is nothing to offer. The second click shows
  // that the withdrawn offer doesn't come back after the first refusal.
  for (let click = 1; click <= 2; click++) {
    await expect(updater.downloadAndInstall()).rejects.toThrow("Это обновление больше не предлагается");
  }
  // The package of the running build may still lie among the downloads.
  await service.goAway();
  await expect(updater.downloadAndInstall()).rejects.toThrow("Нет манифеста обновления");
});

test("a start that was ahead of the network looks for an update once more", async () => {
  const { updater, service, events } = await startUpdater();
  offerUpdate(service);
  await service.goAway();
  // With only setTimeout faked, the repeated look can be brought forward while the date and the
  // other timers stay real.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await updater.start();
  expect(events).toEqual([]);
  await service.comeBack();
  await vi.advanceTimersByTimeAsync(10 * 60 * 1000);
  // Moving the time on only sets the look going; its request still takes real time, hence the
  // poll.
  await expect.poll(() => events).toEqual(["available"]);
});

test("a start looks at once for an update whose download was cut off, until there is none", async () => {
  const { updater, service, events, folder, downloads, startAgain } = await startUpdater();
  offerUpdate(service);
  await updater.checkNow();
  mkdirSync(join(folder, "downloads"));
  // This leftover makes the next start ask at once, although a check has run just before.
  writeFileSync(join(folder, "downloads/korvan-update.part"), "half an inst");
  events.length = 0;
  await startAgain().updater.start();
  expect(events).toEqual(["available"]);
  offerUpdate(service, { build_number: 133, version: "0.2.3" });
  await startAgain().updater.start();
  // No newer build is offered, so the leftover is removed and no further event comes. The start
  // after this one then has no reason to ask, and the service's log doesn't grow.
  expect([events, downloads()]).toEqual([["available"], []]);
  const asked = service.log.length;
  await startAgain().updater.start();
  expect(service.log).toHaveLength(asked);
});

test("a build that the system has installed waits for a restart, also when the question was closed", async () => {
  const folder = temporaryFolder();
  const file = join(folder, "application/resources/build-info.json");
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, "133");
  const { shell, updater, events, meeting, starts } = await startUpdater({ folder, isInstalled: true });
  // The question stays open until `close` is called, so both replacements happen while it waits
  // for an answer.
  const { promise: closed, resolve: close } = Promise.withResolvers<boolean>();
  const question = vi.spyOn(shell, "showMessageBox").mockReturnValue(closed);
  const quits = vi.spyOn(shell, "quit");
  expect(await updater.installNow()).toMatchObject({ ok: false });
  for (const [index, build] of ["134", "135"].entries()) {
    // So the system's installer does it.
    writeFileSync(`${file}.new`, build);
    renameSync(`${file}.new`, file);
    // Waits for the event of this build before the next one is written; otherwise two replacements
    // could be noticed as one.
    await expect.poll(() => events, { timeout: 30_000 }).toHaveLength(index + 1);
  }
  expect(events).toEqual(["replaced", "replaced"]);
  expect(question).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ isUnasked: true }));
  close(false);
  // The answer was no, but the files are replaced all the same, so the state must keep saying so
  // and installNow must still be able to restart.
  expect(await updater.getState()).toMatchObject({ isReplaced: true });

  meeting.isOpen = true;
  expect(await updater.installNow()).toMatchObject({ error: expect.stringContaining("конференция") });
  meeting.isOpen = false;
  expect(quits).not.toHaveBeenCalled();
  expect(await updater.installNow()).toEqual({ ok: true });
  expect(quits).toHaveBeenCalledOnce();
  // The test process doesn't end, so the exit listener added last is called by hand. The empty
  // line in `starts` shows that the application was started without arguments.
  process.listeners("exit").at(-1)?.(0);
  await expect.poll(starts).toBe("\n");
  shell.emit("quit-called-off", undefined);
});

test("an address elsewhere is refused before anything is asked for", async () => {
  const { updater, service } = await startUpdater();
  // Here the offer itself names the other address, while the download test above is redirected to
  // one; both end in the same message.
  offerUpdate(service, { url: "https://elsewhere.example/korvan.deb" });
  await updater.checkNow();
  await expect(updater.downloadAndInstall()).rejects.toThrow(REFUSED);
});

test("an installer starts when the application quits, and only as it was downloaded", async () => {
  const { updater, shell, service, starts, meeting, inUserData, startAgain, downloads } = await startUpdater({
    platform: "win32",
  });
  // The script serves as the installer's content, so what was downloaded can really be run and
  // leaves its arguments in `starts`.
  offerUpdate(service, { channel: "windows", content: SCRIPT });
  const download = async () => {
    await updater.checkNow();
    const { path } = await updater.downloadAndInstall();
    chmodSync(path, 0o755);
    return path;
  };
  const path = await download();
  // An ordinary quit installs as well, but without --force-run, since the user hasn't asked for
  // the new build.
  shell.quit();
  await expect.poll(starts).toBe("/S\n");

  meeting.isOpen = true;
  expect(await updater.installNow()).toMatchObject({
    ok: false,
    error: expect.stringContaining("конференция"),
  });
  meeting.isOpen = false;
  const window = shell.createWindow({ width: 1, height: 1, title: "" });
  // The window stops the quit, so it is called off, and the mark that installNow wrote just before
  // must be gone again.
  window.refusesToClose = true;
  await updater.installNow();
  expect(existsSync(inUserData("update-installing"))).toBe(false);
  window.refusesToClose = false;
  await updater.installNow();
  await expect.poll(starts).toBe("/S\n/S --force-run\n");
  expect(JSON.parse(readFileSync(inUserData("update-installing"), "utf8"))).toMatchObject({ forceRun: true });

  // A start 121 seconds later that is still build 133 reports the noted installation of 134 as
  // failed.
  const later = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 121_000);
  expect(await startAgain().updater.getState()).toMatchObject({ failedInstall: { build: 134 } });
  later.mockRestore();

  // Of the same size: only the digest tells.
  writeFileSync(path, SCRIPT.replace("starts", "stolen"));
  shell.quit();
  // Polled because it happens in another process; once the changed file is gone, `starts` must not
  // have grown.
  await expect.poll(downloads).toEqual([]);
  expect(starts()).toBe("/S\n/S --force-run\n");
  // The running updater still knows the download, finds its file gone and asks for a new one.
  expect(await updater.installNow()).toMatchObject({ ok: false, needRedownload: true });
  const next = startAgain();
  expect(await next.updater.getState()).toMatchObject({ downloaded: null });
  expect(existsSync(inUserData("update-installing"))).toBe(false);
});

test("without a digest an installer waits for the user's word", async () => {
  const { updater, shell, service, starts } = await startUpdater({ platform: "win32" });
  offerUpdate(service, { channel: "windows", content: SCRIPT, sha256: undefined });
  await updater.checkNow();
  chmodSync((await updater.downloadAndInstall()).path, 0o755);
  // Must start nothing, because the digest is null and nobody has asked; otherwise a line with /S
  // alone would stand in `starts`.
  shell.quit();
  await updater.installNow();
  await expect.poll(starts).toBe("/S --force-run\n");
});

test("a patch is applied by the application, and after it has failed the installer comes", async () => {
  const { updater, shell, service, starts, inUserData, startAgain } = await startUpdater({
    platform: "win32",
  });
  const content = "a patch";
  const sha256 = createHash("sha256").update(content).digest("hex");
  const patch = { url: "/patch", sha256, size: 7, fromBuild: 133, toBuild: 134 };
  // The first patch leads from build 132 and doesn't fit the running 133; the name of the
  // downloaded file shows that the second was taken.
  offerUpdate(service, { channel: "windows", patches: [{ ...patch, fromBuild: 132 }, patch] });
  service.switches.unshift({ match: "GET /patch", status: 200, body: content });
  await updater.checkNow();
  const { path } = await updater.downloadAndInstall();
  expect(path).toMatch(/korvan-update_133-134_win\.tar\.gz$/);
  shell.quit();
  // The application's own program is started with the patch as an argument; the patch itself is
  // not run.
  await expect.poll(starts).toBe(`--apply-update ${path}\n`);

  // So the patch mode tells of a package that it could not read.
  writeFileSync(inUserData("delta-failed"), JSON.stringify({ ok: false, error: "patch-format" }));
  const next = startAgain();
  expect(await next.updater.getState()).toMatchObject({ downloaded: null, failedInstall: { build: 134 } });
  // Also when the last check was a moment ago.
  await next.updater.start();
  // The offer still contains the fitting patch, but after the failure the full installer is
  // fetched instead.
  expect((await next.updater.downloadAndInstall()).path).toMatch(/korvan-desktop-0\.2\.4-build134\.exe$/);
});

// The running build is 133 and the file has 12 bytes. Build 133 is already here; without a build
// the version decides, and 0.2.3 is the running one; a size of 99 doesn't fit; /gone doesn't
// exist. The first row names no size and is kept because its file is there.
test.each([
  { record: { build: 134 }, isKept: true },
  { record: { build: 133 }, isKept: false },
  { record: { build: null, version: "0.2.3" }, isKept: false },
  { record: { build: 134, size: 99 }, isKept: false },
  { record: { build: 134, path: "/gone" }, isKept: false },
])("after a restart the download $record is kept: $isKept", async ({ record, isKept }) => {
  const { folder, inUserData, startAgain } = await startUpdater();
  const path = join(folder, "korvan.deb");
  writeFileSync(path, "an installer");
  writeFileSync(inUserData("pending-update.json"), JSON.stringify({ version: "0.2.4", path, ...record }));
  const { downloaded } = await startAgain().updater.getState();
  expect(downloaded !== null).toBe(isKept);
  // A record that is refused must be deleted as well, not merely passed over.
  expect(existsSync(inUserData("pending-update.json"))).toBe(isKept);
});

test("the system's installer gets the package that was verified, and the command survives any folder", async () => {
  // The name holds a space, a quotation mark, a dollar sign and a backtick; the last three have to
  // be escaped in the command.
  const folder = join(temporaryFolder(), 'Мои "$файлы`');
  mkdirSync(folder);
  const { updater, shell, service } = await startUpdater({ folder });
  expect(await updater.openInstaller()).toEqual({ ok: false, error: "Установщик ещё не скачан" });
  offerUpdate(service);
  await updater.checkNow();
  const { path } = await updater.downloadAndInstall();
  expect(await updater.installCommand()).toEqual({
    ok: true,
    command: expect.stringMatching(/^sudo apt install -y ".*Мои \\"\\\$файлы\\`\/downloads\/korvan.*\.deb"$/),
  });
  expect([await updater.openInstaller(), shell.openedFiles]).toEqual([{ ok: true }, [path]]);
  vi.spyOn(shell, "openPath").mockResolvedValue(false);
  expect(await updater.openInstaller()).toEqual({ ok: true, opened: "timeout", path });

  writeFileSync(path, "AN INSTALLER");
  // Asked first on purpose of the order: it refuses without forgetting the download, so
  // openInstaller still meets the changed file itself and answers with needRedownload.
  expect(await updater.installCommand()).toMatchObject({ ok: false });
  expect(await updater.openInstaller()).toMatchObject({ ok: false, needRedownload: true });
  expect(shell.openedFiles).toEqual([path]);
});

test("a higher build than at the last start is told of once", async () => {
  // This first start leaves build 133 in the folder as the one that the next start compares itself
  // with.
  const { folder } = await startUpdater();
  // 134 is higher than the 133 before it and gives a notice; the same build again gives none, and
  // neither does going back to 132.
  for (const [build, installedNotice] of [
    [134, { build: 134, version: "0.2.3" }],
    [134, null],
    [132, null],
  ] as const) {
    const { updater } = await startUpdater({ folder, build });
    expect(await updater.getState()).toMatchObject({ installedNotice });
  }
});
