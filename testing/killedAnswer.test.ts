/*
 * Kills an application with SIGKILL while it waits for an answer, then checks that a freshly
 * loaded domain brings that answer to its end. A case of the table pairs a script for the test's
 * server with the text that must be stored before the kill. The `restart` promise ties both sides
 * together: a script that awaits it writes on only after the test has resumed the job. Both
 * processes use one data folder, so the first must be gone before the domain is loaded.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { SecureStore } from "../src/platform/SecureStore.ts";
import { addDialog } from "./service/dialogs.ts";
import type { Job } from "./service/Job.ts";
import { startCommands } from "./startCommands.ts";
import { loadDomain } from "./startDomain.ts";

const QUESTION = "Когда истекает договор поставки?";
const BEGINNING = "Договор поставки № 27-П действует до конца марта 2027 года,";
const ANSWER = `${BEGINNING} если стороны не продлят его письменно.`;

const tell = (job: Job, text: string) => job.send({ type: "content", text });

/** What the server does with an answer whose application was killed, and what the application has stored by then. */
const AFTER_KILL: {
  fate: string;
  script: (job: Job, restart: Promise<void>) => Promise<void> | void;
  /**
   * Compared with `toContain`, so a part of the stored text is enough: the beginning of the
   * answer, or a bit of JSON.
   */
  stored: string;
}[] = [
  {
    fate: "is still being written",
    script: async (job, restart) => {
      tell(job, BEGINNING);
      await restart;
      writeRest(job);
    },
    stored: BEGINNING,
  },
  {
    fate: "was written meanwhile",
    script: async (job) => {
      tell(job, BEGINNING);
      await job.wait(300);
      job.end();
      // No content follows BEGINNING in this script, so the rest of the answer can be had only
      // from what the job stores.
      job.store(ANSWER);
    },
    stored: BEGINNING,
  },
  {
    fate: "has lost a piece, which its end does not repeat,",
    script: async (job, restart) => {
      tell(job, BEGINNING);
      tell(job, ANSWER.slice(BEGINNING.length, -10));
      await restart;
      // The last ten characters are "письменно."; the piece before them was sent ahead of the
      // restart and is not sent again. The whole text is stored only a second after the end.
      tell(job, ANSWER.slice(-10));
      job.send({ type: "done" });
      job.end();
      await job.wait(1000);
      job.store(ANSWER);
    },
    stored: BEGINNING,
  },
  {
    fate: "is paused",
    script: (job) => {
      tell(job, BEGINNING);
      job.pause();
    },
    stored: '"paused":true',
  },
];

function writeRest(job: Job) {
  tell(job, ANSWER.slice(BEGINNING.length));
  job.store(ANSWER);
  job.send({ type: "done" });
}

test.each(AFTER_KILL)("an answer that $fate is found again when the application was killed", async (kill) => {
  const { service, withWindowGroup, dialogs, desktop } = await startCommands();
  const group = service.groups.get("sales") ?? expect.unreachable();
  const dialog = addDialog(group, { user_id: 1, title: "Договоры" });
  const dialogId = await withWindowGroup("sales", () => dialogs.upsertFromServer(dialog));
  const { promise: restart, resolve: noteRestart } = Promise.withResolvers<void>();
  group.scripts.push((job) => kill.script(job, restart), writeRest);
  const killed = fork(join(import.meta.dirname, "askUntilKilled.ts"), [String(dialogId), QUESTION], {
    env: { ...process.env, NODE_EXTRA_CA_CERTS: service.caFile },
    execArgv: [],
    silent: true,
  });
  const dataFolder = process.env.KORVAN_DATA_DIR ?? "";
  const readStored = () =>
    new SecureStore({ dataFolder, encryption: () => desktop.encryption }).getItemAsync(
      `qel_active_job_${dialog.id}`,
    );
  await expect.poll(readStored, { timeout: 60_000 }).toContain(kill.stored);
  killed.kill("SIGKILL");
  await once(killed, "exit");

  const after = await loadDomain(dirname(dataFolder), desktop.encryption);
  const { setChatEventSink } = await import("../src/main-domain/sinks.ts");
  const events: { kind: string; payload: object }[] = [];
  setChatEventSink((event) => events.push(event));
  onTestFinished(() => setChatEventSink(null));
  expect(await after.dispatch("chat.resumeActiveJob", { dialogId, dialogServerId: dialog.id })).toBe(true);
  noteRestart();
  // Nothing is awaited between `noteRestart` and this check, so these three events came before a
  // script waiting for the restart could go on.
  expect(events.slice(0, 3)).toMatchObject([
    { kind: "streaming-start" },
    { kind: "status", payload: { label: "Проверяем ответ…" } },
    { kind: "token", payload: { text: BEGINNING } },
  ]);
  if (events[3]?.kind === "paused") await after.dispatch("chat.resumePaused");
  await expect
    .poll(() => events.at(-1), { timeout: 60_000 })
    .toMatchObject({ kind: "done", payload: { message: { content: ANSWER } } });
  // The exact list also rules out that resuming asked the question twice or stored the answer
  // twice.
  expect(dialog.messages.map(({ content }) => content)).toEqual([QUESTION, ANSWER]);
  expect(service.log.filter(({ method }) => method === "DELETE")).toEqual([]);
});
