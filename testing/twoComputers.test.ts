import { setTimeout as pause } from "node:timers/promises";
import fc from "fast-check";
import { expect, test, vi } from "vitest";
import { requireWindowGroup, withWindowGroup } from "../src/domain/services/groups/WindowGroupContext.ts";
import { createSyncServices } from "../src/domain/services/sync/createSyncServices.ts";
import { SyncEngine } from "../src/domain/services/sync/SyncEngine.ts";
import type { SQLiteDatabase } from "../src/platform/SQLite.ts";
import { connectClient } from "./connectClient.ts";
import { openTestGroupDb } from "./openTestGroupDb.ts";
import { addArticle } from "./service/articles.ts";
import { addConference } from "./service/conferences.ts";
import { addDocument } from "./service/documents.ts";
import { type Group, timeOfChange } from "./service/Group.ts";
import { addTag, tagsOf } from "./service/tags.ts";
import { startTrustedService } from "./startTrustedService.ts";
import { temporaryFolder } from "./temporaryFolder.ts";

/** Enough for every day. A thorough search takes more: `SCHEDULES=500`. */
const SCHEDULES = Number(process.env.SCHEDULES ?? 8);

const KINDS = ["tags", "articles", "documents", "conferences"] as const;
const HOUR_MS = 60 * 60 * 1000;
const DAY_MS = 24 * HOUR_MS;

type Kind = (typeof KINDS)[number];
type Service = Awaited<ReturnType<typeof startTrustedService>>;
type Client = Awaited<ReturnType<typeof connectClient>>;
type Computer = Awaited<ReturnType<typeof startComputer>>;

/** The same row on all sides: nobody changes a name, and every text is written only once. */
type Row = { id: number; name: string; text: string | null; updated_at: string };

/** What was done to a row; a deletion has no text. Nobody's changes are those that were made on the service itself. */
type Change = { by: Computer | null; group: string; name: string; text: string | null; at: string };

type Link = { isAdded: boolean; group: string; kind: Kind; name: string; tag: string };

type Step = {
  act: Act;
  user: number;
  kind: Kind;
  /** Counted from the row that was changed last. */
  nth: number;
  /** Whether a change is sent at once, as the application does while it can. */
  sends: boolean;
  /** Until the next step. */
  waitMs: number;
};

type Act = keyof typeof ACTS;

/** How often each is done, compared with the others. */
const ACTS = {
  create: 1,
  change: 3,
  delete: 1,
  addTag: 2,
  removeTag: 1,
  sync: 2,
  finishSyncs: 1,
  switchGroup: 1,
  dropAnswer: 2,
  answerSlowly: 2,
  endSessions: 1,
  loseServer: 1,
  refuse: 1,
  restart: 1,
  passDay: 1,
};

const steps = fc.array(
  fc.record({
    act: fc.oneof(
      ...Object.entries(ACTS).map(([act, weight]) => ({ weight, arbitrary: fc.constant(act as Act) })),
    ),
    user: fc.nat({ max: 1 }),
    kind: fc.constantFrom(...KINDS),
    nth: fc.constantFrom(0, 0, 0, 1, 2),
    sends: fc.boolean(),
    waitMs: fc.constantFrom(0, 3, 10, 30),
  }),
  { minLength: 5, maxLength: 40 },
);
const clockAheadMs = fc.constantFrom(0, HOUR_MS, -HOUR_MS);

test("two computers and the service agree in the end, and no change is lost but to a later one", async () => {
  for (const method of ["log", "warn", "error"] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  vi.useFakeTimers({ toFake: ["Date"], shouldAdvanceTime: true, advanceTimeDelta: 1 });
  const service = await startTrustedService();
  const connect = () => connectClient({ origin: service.origin, dataFolder: temporaryFolder() });
  const clients = [await connect(), await connect()];
  const agreement = fc.asyncProperty(clockAheadMs, steps, async (clockAheadMs, steps) => {
    for (const group of service.groups.values()) fillAnew(group, clockAheadMs);
    service.log.length = 0;
    const computers = await Promise.all(clients.map(startComputer));
    const { changes, links } = await play(steps, computers, service);
    await expectAgreement(computers, service);
    for (const group of service.groups.values()) {
      expectNoLoss(group, changes, service);
      expectLinks(group, links, changes);
    }
  });
  // Servers and clocks are real, so a shorter schedule need not fail the same way.
  await fc.assert(agreement, { numRuns: SCHEDULES, endOnFailure: true });
}, 3_600_000);

/** Lets the users act as planned, and everything that they have started come to its end. */
async function play(steps: Step[], computers: Computer[], service: Service) {
  const changes: Change[] = [];
  for (const { short_name: group, ...rest } of service.groups.values()) {
    for (const { name, text, updated_at } of KINDS.flatMap((kind) => serverRows(rest, kind))) {
      changes.push({ by: null, group, name, text, at: updated_at });
    }
  }
  const links: Link[] = [];
  const running: Promise<unknown>[] = [];
  let isAway = false;
  for (const computer of computers) await syncGroups(computer, service);

  for (const [index, step] of steps.entries()) {
    const computer = computers[step.user] as Computer;
    await withWindowGroup(computer.group, () => act(step, computer, index));
    await pause(step.waitMs);
  }
  await Promise.all(running);
  if (isAway) await service.comeBack();
  service.switches.length = 0;
  return { changes, links };

  async function act({ act, kind, nth, sends, waitMs }: Step, computer: Computer, index: number) {
    const { group } = computer;
    const rows = await localRows(computer, kind);
    const row = rows[nth];
    const text = `text ${index}.`;

    async function noteChange(id: number, name: string, text: string | null) {
      const at = (await computer[kind].getById(id))?.updated_at ?? "";
      changes.push({ by: computer, group, name, text, at });
      if (sends) running.push(computer.syncs[kind].push().catch(() => {}));
    }

    async function changeTag(change: "addTag" | "removeTag") {
      const tags = await localRows(computer, "tags");
      const tag = tags[index % tags.length];
      if (kind === "tags" || !row || !tag) return;
      await computer[kind][change](row.id, tag.id);
      links.push({ isAdded: change === "addTag", group, kind, name: row.name, tag: tag.name });
    }

    const acts: Record<Act, () => unknown> = {
      async create() {
        // The names of tags are unique on the server, and several people may think of the same one.
        const name = kind === "tags" && nth ? `tags ${nth}` : `${kind} of step ${index}`;
        if (kind === "documents" || rows.some((other) => other.name === name)) return;
        const { id } = await computer[kind].create({ name, title: name, description: text });
        await noteChange(id, name, text);
      },
      async change() {
        if (!row) return;
        // Saved again and again while somebody writes.
        for (const letter of ["a", "b", "c"]) {
          try {
            await computer[kind].update(row.id, { description: text + letter });
          } catch (error) {
            if (await computer[kind].getById(row.id)) throw error;
            // Somebody else has deleted it, and now that is known here.
            return;
          }
          await noteChange(row.id, row.name, text + letter);
          await pause(waitMs / 3);
        }
      },
      async delete() {
        // One row stays: an empty list might as well come from an ended session, and deletes nothing.
        if (!row || row.name === `${kind} a of ${group}`) return;
        await computer[kind].softDelete(row.id);
        await noteChange(row.id, row.name, null);
      },
      addTag: () => changeTag("addTag"),
      removeTag: () => changeTag("removeTag"),
      // A process that ends in the middle takes its sync with it.
      sync: () => void running.push(computer.engine.runAll().catch(() => {})),
      finishSyncs: () => Promise.all(running),
      switchGroup() {
        computer.group = group === "sales" ? "logistika" : "sales";
      },
      dropAnswer: () =>
        service.switches.push({ match: sends ? "/api/" : "POST", times: 1, fault: "drop-in-header" }),
      answerSlowly: () => service.switches.push({ match: "/api/", times: 5, delayMs: 5 + waitMs }),
      endSessions: () => service.groups.get(group)?.sessions.clear(),
      async loseServer() {
        await (isAway ? service.comeBack() : service.goAway());
        isAway = !isAway;
      },
      refuse() {
        const method = ["POST", "PATCH", "PUT"][nth];
        service.switches.push({ match: `${method} /g/${group}/api/`, times: 1, status: 422 });
      },
      restart: () => computer.restart(),
      /** What could not be sent grows old, and a colleague goes on meanwhile. */
      async passDay() {
        await Promise.all(running);
        vi.setSystemTime(Date.now() + DAY_MS);
        const serverGroup = service.groups.get(group);
        const onServer = serverGroup?.[kind].find(({ id }) => id === row?.server_id);
        if (!serverGroup || !onServer || !row) return;
        const at = timeOfChange(serverGroup);
        Object.assign(onServer, { [kind === "articles" ? "content" : "description"]: text, updated_at: at });
        changes.push({ by: null, group, name: row.name, text, at });
        // As with whatever the user saves next.
        if (sends) running.push(computer.syncs[kind].push().catch(() => {}));
      },
    };
    await acts[act]();
  }
}

async function expectAgreement(computers: Computer[], service: Service) {
  // Connections that broke a moment ago fail once more.
  for (const computer of computers) await syncGroups(computer, service).catch(() => {});
  // The first learns only in its second turn what the second has still had to send.
  for (const computer of [...computers, ...computers]) await syncGroups(computer, service);
  for (const group of service.groups.values()) {
    for (const kind of KINDS) {
      const expected = serverRows(group, kind).sort(byName);
      for (const computer of computers) {
        const rows = await withWindowGroup(group.short_name, () => localRows(computer, kind));
        expect(rows.map(({ server_id, ...row }) => ({ ...row, id: server_id })).sort(byName)).toEqual(
          expected.map((row) => ({ ...row, sync_state: "synced" })),
        );
      }
    }
  }
}

function expectNoLoss(group: Group, allChanges: Change[], { log }: Service) {
  const all = KINDS.flatMap((kind) => serverRows(group, kind));
  const present = new Map(all.map((row) => [row.name, row]));
  expect(all.map(({ name }) => name)).toEqual([...present.keys()]);
  const changes = allChanges.filter((change) => change.group === group.short_name);
  for (const [name, ofRow] of Map.groupBy(changes, (change) => change.name)) {
    const row = present.get(name);
    const remained = ofRow.filter(({ text }) => text === (row ? row.text : null));
    const seen = ofRow.findLast(({ by }) => by === null);
    const isOld = ({ at }: Change) => Date.parse(at) < Date.parse(seen?.at ?? "") - DAY_MS / 2;
    expect(remained.every(isOld), `"${seen?.text}" of ${name} was undone by something older`).toBe(false);
    if (!row) {
      expect(ofRow, `${name} has gone`).toContainEqual(expect.objectContaining({ text: null }));
      continue;
    }
    const winner = ofRow.find(({ text }) => text === row.text);
    for (const [by, own] of Map.groupBy(ofRow, (change) => change.by)) {
      const last = own.at(-1);
      if (!last || last === winner) continue;
      expect(by !== winner?.by, `${name} has "${row.text}" instead of the later "${last.text}"`).toBe(true);
      const hasArrived = last.text && log.some(({ body }) => body.includes(`"${last.text}"`));
      if (by && !hasArrived)
        expect(last.at <= row.updated_at, `"${last.text}" of ${name} is lost`).toBe(true);
    }
  }
}

/** A tag that was given and never taken away is there, unless one of the two rows was deleted. */
function expectLinks(group: Group, links: Link[], changes: Change[]) {
  const own = links.filter((link) => link.group === group.short_name);
  const isDeleted = (name: string) =>
    changes.some(
      (change) => change.group === group.short_name && change.name === name && change.text === null,
    );
  for (const { kind, name, tag } of own) {
    const same = own.filter((link) => link.name === name && link.tag === tag);
    if (isDeleted(name) || isDeleted(tag) || same.some(({ isAdded }) => !isAdded)) continue;
    const id = serverRows(group, kind).find((row) => row.name === name)?.id ?? 0;
    expect(tagsOf(group, kind, id).map((row) => row.name)).toContain(tag);
  }
}

async function startComputer({ savrionClient, groupCredentials, savrionCredentials }: Client) {
  const databases = new Map([
    ["sales", await openTestGroupDb()],
    ["logistika", await openTestGroupDb()],
  ]);

  function startProcess() {
    let isRunning = true;
    const openDb = async () => {
      const db = databases.get(requireWindowGroup());
      if (!db) throw new Error("No such group");
      return untilItEnds(db, () => isRunning);
    };
    const { tagSync, articleSync, documentSync, conferenceSync, ...services } = createSyncServices({
      openDb,
      client: savrionClient,
    });
    const engine = new SyncEngine({
      tagSync,
      otherSyncs: { articles: articleSync, conferences: conferenceSync, documents: documentSync },
      syncLog: services.syncLog,
      groupCredentials,
      savrionCredentials,
    });
    const syncs = {
      tags: tagSync,
      articles: articleSync,
      documents: documentSync,
      conferences: conferenceSync,
    };
    const kill = () => {
      isRunning = false;
    };
    return { ...services, syncs, engine, kill };
  }

  const computer = {
    ...startProcess(),
    /** The group that its window shows. */
    group: "sales",
    restart() {
      computer.kill();
      Object.assign(computer, startProcess());
    },
  };
  return computer;
}

/** The database as a process sees it: what is left of the process after its end changes nothing any more. */
function untilItEnds(db: SQLiteDatabase, isRunning: () => boolean) {
  return new Proxy(db, {
    get(_, name) {
      const method = Reflect.get(db, name);
      if (typeof method !== "function") return method;
      return (...values: unknown[]) => {
        if (!isRunning()) throw new Error("The process has ended");
        return method.apply(db, values);
      };
    },
  });
}

async function syncGroups({ engine }: Computer, { groups }: Service) {
  for (const group of groups.keys()) {
    expect(await withWindowGroup(group, () => engine.runAll())).toMatchObject({ ok: true, error: null });
  }
}

async function localRows(computer: Computer, kind: Kind) {
  const rows = await computer[kind].getAll();
  const newestFirst = rows.toSorted((a, b) => (a.updated_at < b.updated_at ? 1 : -1));
  return newestFirst.map((row) => ({
    id: row.id,
    server_id: row.server_id,
    name: "name" in row ? row.name : row.title,
    text: row.description,
    updated_at: row.updated_at,
    sync_state: row.sync_state,
  }));
}

function serverRows(group: Pick<Group, Kind>, kind: Kind): Row[] {
  return group[kind].map((row) => ({
    id: row.id,
    name: "name" in row ? row.name : row.title,
    text:
      (kind === "articles" && "content" in row ? row.content : "description" in row && row.description) ||
      null,
    updated_at: row.updated_at,
  }));
}

/** Three rows of each kind, with the same ids in both groups. */
function fillAnew(group: Group, clockAheadMs: number) {
  Object.assign(group, {
    tags: [],
    tagLinks: [],
    articles: [],
    documents: [],
    conferences: [],
    clockAheadMs,
    lastChangeMs: 0,
  });
  for (const name of ["a", "b", "c"]) {
    const title = (kind: Kind) => `${kind} ${name} of ${group.short_name}`;
    const description = "first text";
    addTag(group, { name: title("tags"), description });
    addArticle(group, { title: title("articles"), content: description });
    const file = { filename: `${name}.pdf`, type: "application/pdf", bytes: Buffer.from(name) };
    addDocument(group, { title: title("documents"), description, graph_indexed: true }, file, null);
    addConference(group, { title: title("conferences"), description, owner_id: 1 });
  }
}

const byName = (a: Row | { name: string }, b: Row | { name: string }) => (a.name < b.name ? -1 : 1);
