/*
 * Starts scripts as child processes, kills them at random moments and checks what is left in their
 * data folder. Both tests go through `runAndKill`, which waits for a sign of life, lets a random
 * time pass and then kills. In the first test the last reported step goes from one process to the
 * next; in the second, restores of two different days follow each other on one profile. Rounds on
 * the same folder therefore have to run one after another.
 */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { cpSync, existsSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { expect, test } from "vitest";
import { insertRow } from "../src/domain/db/insertRow.ts";
import { toPath } from "../src/platform/FileSystem.ts";
import { SecureStore } from "../src/platform/SecureStore.ts";
import { encryptLikeFirstVersion } from "./encryptLikeFirstVersion.ts";
import { loadDomain } from "./startDomain.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

type Run = {
  args: string[];
  dataFolder: string;
  ripe: (child: ChildProcess) => Promise<unknown>;
  /**
   * The upper limit of the random delay between `ripe` and the kill.
   */
  withinMs: number;
};

/** Starts a script on a data folder, waits for `ripe`, and kills it at some moment of the time after that. */
async function runAndKill(script: string, { args, dataFolder, ripe, withinMs }: Run) {
  const child = fork(join(import.meta.dirname, script), args, {
    env: {
      ...process.env,
      KORVAN_DATA_DIR: dataFolder,
      KORVAN_DB_DIR: join(dataFolder, "documents", "SQLite"),
    },
    execArgv: [],
    silent: true,
  });
  const messages: unknown[] = [];
  let errors = "";
  child.on("message", (message) => messages.push(message));
  child.stderr?.on("data", (text) => {
    errors += text;
  });
  // Listening starts before `ripe` is awaited, so an early exit is not missed. The race then ends
  // the wait even if `ripe` would never resolve.
  const exit = once(child, "exit");
  await Promise.race([ripe(child), exit]);
  await setTimeout(Math.random() * withinMs);
  child.kill("SIGKILL");
  const [, signal] = await exit;
  // A child that failed or finished before the kill has no SIGKILL as its signal, and its
  // collected error output becomes the message.
  if (signal !== "SIGKILL") throw new Error(`The process ended by itself: ${errors}`);
  return messages;
}

/** Each process first checks all that the ones before it have reported. Answers the last step reported so far. */
async function writeAndKill(dataFolder: string, lastStep: number, { isWriting }: { isWriting: boolean }) {
  const steps = await runAndKill("writeUntilKilled.ts", {
    args: [String(lastStep)],
    dataFolder,
    // Without writing this gives false at once, so the kill falls within the first 500 ms of the
    // start.
    ripe: async (child) => isWriting && once(child, "message"),
    withinMs: isWriting ? 100 : 500,
  });
  // A process killed before its first report leaves the count where it was.
  return Number(steps.at(-1) ?? lastStep);
}

test("100 processes killed while starting or writing lose nothing that they reported", async () => {
  const killInTurn = async (dataFolder: string) => {
    const encryption = encryptLikeFirstVersion(join(dataFolder, "keys"));
    await new SecureStore({ dataFolder, encryption: () => encryption }).setItemAsync("password", "secret");
    let lastStep = 0;
    for (let round = 1; round <= 25; round++) {
      // Odd rounds write and even ones are killed while starting: 13 and 12 of the 25.
      lastStep = await writeAndKill(dataFolder, lastStep, { isWriting: round % 2 === 1 });
    }
    return lastStep;
  };
  // Four folders with 25 rounds each make the 100 processes. The folders run side by side, the
  // rounds within one in turn.
  const folders = Array.from({ length: 4 }, temporaryFolder);
  for (const lastStep of await Promise.all(folders.map(killInTurn))) expect(lastStep).toBeGreaterThan(13);
}, 180_000);

/** A profile of Tuesday, and the backups of both days in a folder beside it. */
async function createTwoDays() {
  const profile = temporaryFolder();
  const domain = await loadDomain(profile);
  const kept = join(profile, "kept");
  const backups: string[] = [];
  for (const day of ["monday", "tuesday"]) {
    await domain.preferences.save({ activeGroupId: day });
    for (const group of ["sales", "support"]) await domain.groupCredentials.upsert(group, { password: day });
    for (const group of [null, "sales", "support"]) {
      const db = await domain.database.groupDbByName(group);
      await db.runAsync("DELETE FROM tags");
      // The old tags were deleted first, so each database holds a single tag that names its day.
      await insertRow(db, "tags", { name: day, created_at: "", updated_at: "" });
    }
    const { uri } = await domain.backups.createBackup();
    cpSync(dirname(toPath(uri)), kept, { recursive: true });
    backups.push(basename(uri));
  }
  await domain.databases.closeAllGroups();
  await domain.databases.closeShared();
  return { profile, kept, backups };
}

test("after a restore killed at any moment all data stem from one day, though the backup is gone", async () => {
  const { profile, kept, backups } = await createTwoDays();
  const dataFolder = join(profile, "data");
  let halfDone = 0;
  // Of three rounds, two wait for the logged auto-backup and are killed within 10 or 60 ms; the
  // third waits for the first message and is killed within 600 ms.
  for (let round = 1; round <= 18; round++) {
    const stick = join(profile, `stick${round}`);
    cpSync(kept, stick, { recursive: true });
    await runAndKill("restoreUntilKilled.ts", {
      args: backups.map((name) => join(stick, name)),
      dataFolder,
      // Mostly while the data are replaced, which takes the shortest time.
      ripe: (child) => (round % 3 ? untilLogged(child, "Auto-backup created") : once(child, "message")),
      withinMs: [600, 10, 60][round % 3] ?? 0,
    });
    // The next process finds this copy gone, hence a new one for each round.
    rmSync(stick, { recursive: true });
    if (existsSync(join(dataFolder, "documents", "SQLite", "restore.json"))) halfDone++;
  }
  // Without one leftover `restore.json` no kill would have hit the middle of a restore, and the
  // test would have shown nothing about it.
  expect(halfDone).toBeGreaterThan(0);
}, 180_000);

/**
 * The promise stays open if the text is never logged; the race against the exit in `runAndKill`
 * ends the wait then.
 */
function untilLogged(child: ChildProcess, text: string) {
  return new Promise<void>((resolve) => {
    child.stdout?.on("data", (piece) => String(piece).includes(text) && resolve());
  });
}
