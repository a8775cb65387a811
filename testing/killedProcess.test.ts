import { fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";
import { SecureStore } from "../src/platform/SecureStore.ts";
import { encryptLikeFirstVersion } from "./encryptLikeFirstVersion.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

const writer = fileURLToPath(new URL("./writeUntilKilled.ts", import.meta.url));

/** Each process first checks all that the ones before it have reported. Answers the last step reported so far. */
async function writeAndKill(dataFolder: string, lastStep: number, { isWriting }: { isWriting: boolean }) {
  const child = fork(writer, [String(lastStep)], {
    env: {
      ...process.env,
      KORVAN_DATA_DIR: dataFolder,
      KORVAN_DB_DIR: join(dataFolder, "documents", "SQLite"),
    },
    execArgv: [],
    silent: true,
  });
  let reported = lastStep;
  let errors = "";
  child.on("message", (step) => {
    reported = Number(step);
  });
  child.stderr?.on("data", (text) => {
    errors += text;
  });
  const exit = once(child, "exit");
  if (isWriting) await Promise.race([once(child, "message"), exit]);
  await setTimeout(Math.random() * (isWriting ? 100 : 500));
  child.kill("SIGKILL");
  const [, signal] = await exit;
  if (signal !== "SIGKILL") throw new Error(`The process ended by itself: ${errors}`);
  return reported;
}

test("100 processes killed while starting or writing lose nothing that they reported", async () => {
  const killInTurn = async (dataFolder: string) => {
    const encryption = encryptLikeFirstVersion(join(dataFolder, "keys"));
    await new SecureStore({ dataFolder, encryption: () => encryption }).setItemAsync("password", "secret");
    let lastStep = 0;
    for (let round = 1; round <= 25; round++) {
      lastStep = await writeAndKill(dataFolder, lastStep, { isWriting: round % 2 === 1 });
    }
    return lastStep;
  };
  const folders = Array.from({ length: 4 }, temporaryFolder);
  for (const lastStep of await Promise.all(folders.map(killInTurn))) expect(lastStep).toBeGreaterThan(13);
}, 180_000);
