import { setTimeout as pause } from "node:timers/promises";
import fc from "fast-check";
import { expect, onTestFinished, test, vi } from "vitest";
import { requireWindowGroup, withWindowGroup } from "../src/domain/services/groups/WindowGroupContext.ts";
import { createSyncServices } from "../src/domain/services/sync/createSyncServices.ts";
import { notePerhapsSent } from "../src/domain/services/sync/notePerhapsSent.ts";
import { SyncEngine } from "../src/domain/services/sync/SyncEngine.ts";
import { findUnseen } from "../src/main-domain/rowEditor.ts";
import { SQLite, type SQLiteDatabase } from "../src/platform/SQLite.ts";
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
const SCHEDULES = Number(process.env.SCHEDULES ?? 6);

const KINDS = ["tags", "articles", "documents", "conferences"] as const;
const FIELDS = ["heading", "text"] as const;
const SLOWEST_MS = 30;
const HOUR_MS = 60 * 60 * 1000;
const DAY_MS = 24 * HOUR_MS;

type Kind = (typeof KINDS)[number];
type Service = Awaited<ReturnType<typeof startTrustedService>>;
type Client = Awaited<ReturnType<typeof connectClient>>;
type Computer = Awaited<ReturnType<typeof startComputer>>;

/**
 * The same row on all sides. Nobody changes a name; the heading stands behind it, in the same column. Every text and every
 * heading is written only once.
 */
type Row = { id: number; name: string; heading: string; text: string | null; updated_at: string };

type Field = (typeof FIELDS)[number];

/**
 * What was done to a field of a row; a deletion leaves null in both. Nobody's changes are those that were made on the service
 * itself.
 */
type Change = {
  by: Computer | null;
  group: string;
  name: string;
  field: Field;
  value: string | null;
  at: string;
  /** The text that its writer had before him. */
  seen?: string | null;
};

type Course = { steps: Step[]; service: Service };

type Link = { isAdded: boolean; group: string; kind: Kind; name: string; tag: string };

type Step = {
  act: Act;
  user: number;
  kind: Kind;
  field: Field;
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
  changeInForm: 1,
  changeInVersionBefore: 1,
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
  forbid: 0,
  restart: 1,
  passDay: 3,
  backUp: 1,
  restoreBackup: 1,
};

/** In the second test, everybody writes into the same few articles. */
const ARTICLE_ACTS: Partial<typeof ACTS> = {
  create: 1,
  changeInForm: 8,
  sync: 4,
  dropAnswer: 2,
  loseServer: 2,
  refuse: 1,
  forbid: 2,
  restart: 2,
  passDay: 2,
};

type Scope = {
  acts: Partial<typeof ACTS>;
  kinds: readonly Kind[];
  fields: readonly Field[];
  /** Whether nobody writes in the moment between the look of another at the server and his request. */
  isInTurn?: boolean;
};

function scheduleOf({ acts, kinds, fields, isInTurn }: Scope) {
  const step = fc.record({
    act: fc.oneof(
      ...Object.entries(acts).map(([act, weight]) => ({ weight, arbitrary: fc.constant(act as Act) })),
    ),
    field: fc.constantFrom(...fields),
    nth: fc.constantFrom(0, 0, 0, 1, 2),
    sends: isInTurn ? fc.constant(true) : fc.boolean(),
    waitMs: fc.constantFrom(0, 3, 10, 30),
  });
  /** Somebody stays with a kind for a while, and so with a row. */
  const work = fc.record({
    user: fc.nat({ max: 1 }),
    kind: fc.constantFrom(...kinds),
    steps: fc.array(step, { minLength: 1, maxLength: 8 }),
  });
  return fc
    .array(work, { minLength: 2, maxLength: 8 })
    .map((works) => works.flatMap(({ steps, ...rest }) => steps.map((step): Step => ({ ...rest, ...step }))));
}
const clockAheadMs = fc.constantFrom(0, HOUR_MS, -HOUR_MS);

const EVERYTHING = { acts: ACTS, kinds: KINDS, fields: FIELDS };
const ARTICLE_TEXTS = { acts: ARTICLE_ACTS, kinds: ["articles"], fields: ["text"], isInTurn: true } as const;

test.each([
  { scope: EVERYTHING, what: "no change is lost but to a later one", expectKept: expectNoLoss },
  { scope: ARTICLE_TEXTS, what: "no text of an article but to one who has read it", expectKept: expectTexts },
])(
  "two computers and the service agree in the end, and $what",
  async ({ scope, expectKept }) => {
    for (const method of ["log", "warn", "error"] as const) {
      vi.spyOn(console, method).mockImplementation(() => {});
    }
    vi.useFakeTimers({ toFake: ["Date"], shouldAdvanceTime: true, advanceTimeDelta: 1 });
    onTestFinished(() => void vi.useRealTimers());
    const service = await startTrustedService();
    const connect = () => connectClient({ origin: service.origin, dataFolder: temporaryFolder() });
    const clients = [await connect(), await connect()];
    const agreement = fc.asyncProperty(clockAheadMs, scheduleOf(scope), async (clockAheadMs, steps) => {
      for (const group of service.groups.values()) fillAnew(group, clockAheadMs);
      service.log.length = 0;
      const computers = await Promise.all(clients.map(startComputer));
      const { changes, links } = await play(steps, computers, { service, ...scope });
      await expectAgreement(computers, service);
      for (const group of service.groups.values()) {
        expectKept(group, changes, { service, steps });
        expectLinks(group, links, changes);
      }
    });
    // Servers and clocks are real, so a shorter schedule need not fail the same way.
    await fc.assert(agreement, { numRuns: SCHEDULES, endOnFailure: true });
  },
  3_600_000,
);

/** Lets the users act as planned, and everything that they have started come to its end. */
async function play(
  steps: Step[],
  computers: Computer[],
  { service, isInTurn }: Pick<Scope, "isInTurn"> & { service: Service },
) {
  const changes: Change[] = [];
  for (const { short_name: group, ...rest } of service.groups.values()) {
    for (const row of KINDS.flatMap((kind) => serverRows(rest, kind))) {
      for (const field of FIELDS) {
        changes.push({ by: null, group, name: row.name, field, value: row[field], at: row.updated_at });
      }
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
    // A process that ends does so in the middle.
    if (isInTurn && steps[index + 1]?.act !== "restart") await Promise.all(running);
  }
  await Promise.all(running);
  if (isAway) await service.comeBack();
  service.switches.length = 0;
  return { changes, links };

  async function act({ act, kind, field, nth, sends, waitMs }: Step, computer: Computer, index: number) {
    const { group } = computer;
    const rows = (await localRows(computer, kind)).filter((row) => !isDraft(row));
    const row = rows[nth];
    const text = `${field} ${index}.`;

    async function noteChange(
      id: number,
      name: string,
      values: Partial<Record<Field, string | null>>,
      seen: string | null = null,
    ) {
      const at = (await computer[kind].getById(id))?.updated_at ?? "";
      for (const changed of FIELDS) {
        const value = values[changed];
        if (value !== undefined) changes.push({ by: computer, group, name, field: changed, value, at, seen });
      }
      if (sends) running.push(computer.syncs[kind].push().catch(() => {}));
    }

    /** Whether somebody else has made the row and had no answer: he knows it again only as long as it says the same. */
    async function isMissed() {
      const all = await Promise.all(computers.map((other) => localRows(other, kind)));
      return (
        all.flat().some(({ name, server_id }) => name === row?.name && !server_id) && row?.server_id !== null
      );
    }

    /** Answers whether the row is still there. */
    async function write(value: string, { isBlind = false } = {}) {
      // Of two tags that several people have thought of, one with another heading would be another tag.
      if (!row || (field === "heading" && /^tags \d/.test(row.name)) || (await isMissed())) return false;
      let seen: string | null = null;
      try {
        await computer.databases.get(group)?.withTransactionAsync(async () => {
          seen = (await computer[kind].getById(row.id))?.description ?? null;
          await computer[kind].update(row.id, columnsOf(row.name, { [field]: value }));
          if (isBlind) await computer.syncs[kind].sendAfterList(row.id);
        });
      } catch (error) {
        if (await computer[kind].getById(row.id)) throw error;
        // Somebody else has deleted it, and now that is known here.
        return false;
      }
      await noteChange(row.id, row.name, { [field]: value }, seen);
      return true;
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
        await noteChange(id, name, { heading: "", text });
      },
      async change() {
        // Saved again and again while somebody writes.
        for (const letter of ["a", "b", "c"]) {
          if (!(await write(text + letter))) return;
          await pause(waitMs / 3);
        }
      },
      /** It was opened with what stood here, and looks at the server before it saves. */
      async changeInForm() {
        const seen = await computer[kind].getById(row?.id ?? 0);
        await pause(waitMs);
        const isBlind = await computer.syncs[kind].pull().then(
          () => false,
          () => true,
        );
        const current = await computer[kind].getById(row?.id ?? 0);
        const fields = columnsOf(row?.name ?? "", { [field]: text });
        if (current && !findUnseen(current, { fields, seen })) await write(text, { isBlind });
      },
      /** Its notes tell less. */
      async changeInVersionBefore() {
        if (row?.sync_state !== "synced" || !(await write(text))) return;
        await computer.databases.get(group)?.runAsync(
          `UPDATE entity_sync_map SET uuid = json_remove(uuid, '$.replaced', '$.takenMs'), last_synced_at = ''
           WHERE entity_type = ? AND local_id = ?`,
          [`${kind} changed`, row.id],
        );
      },
      async delete() {
        // One row stays: an empty list might as well come from an ended session, and deletes nothing.
        if (!row || row.name === `${kind} a of ${group}`) return;
        await computer[kind].softDelete(row.id);
        await noteChange(row.id, row.name, { heading: null, text: null });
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
        service.switches.push({
          match: nth ? "PATCH" : sends ? "/api/" : "POST",
          times: 1,
          fault: "drop-in-header",
        }),
      answerSlowly: () =>
        service.switches.push({ match: "/api/", times: 5, delayMs: Math.min(5 + waitMs, SLOWEST_MS) }),
      endSessions: () => service.groups.get(group)?.sessions.clear(),
      async loseServer() {
        await (isAway ? service.comeBack() : service.goAway());
        // What it has slowly begun still comes to its end, and not days later.
        if (!isAway) await pause(SLOWEST_MS);
        isAway = !isAway;
      },
      refuse() {
        const method = ["POST", "PATCH", "PUT"][nth];
        service.switches.push({ match: `${method} /g/${group}/api/`, times: 1, status: 422 });
      },
      /** The right is given back later. */
      forbid() {
        const method = ["POST", "PATCH", ""][nth];
        service.switches.push({ match: `${method} /g/${group}/api/articles`, times: 2, status: 403 });
      },
      async restart() {
        computer.restart();
        // What the old process has sent arrives before a new one has started.
        await Promise.all(running);
      },
      /** What could not be sent grows old, and a colleague goes on meanwhile. */
      async passDay() {
        await Promise.all(running);
        vi.setSystemTime(Date.now() + DAY_MS);
        const serverGroup = service.groups.get(group);
        const onServer = serverGroup?.[kind].find(({ id }) => id === row?.server_id);
        if (!serverGroup || !onServer || !row || (await isMissed())) return;
        const at = timeOfChange(serverGroup);
        const { title, description } = columnsOf(row.name, { [field]: text });
        const seen = serverRows(serverGroup, kind).find(({ id }) => id === onServer.id)?.[field];
        const names = {
          heading: kind === "tags" ? "name" : "title",
          text: kind === "articles" ? "content" : "description",
        };
        Object.assign(onServer, { [names[field]]: title ?? description, updated_at: at });
        changes.push({ by: null, group, name: row.name, field, value: text, at, seen });
        // As with whatever the user saves next.
        if (sends) running.push(computer.syncs[kind].push().catch(() => {}));
      },
      async backUp() {
        await Promise.all(running);
        const db = computer.databases.get(group);
        const { rows } = await findUnsent(computer);
        // A new row would be known again only as long as it says the same.
        if (!db || rows.some(({ server_id }) => server_id === null)) return;
        computer.backups.set(group, await copyDatabase(db));
        vi.setSystemTime(Date.now() + DAY_MS);
      },
      async restoreBackup() {
        await Promise.all(running);
        const backup = computer.backups.get(group);
        const { rows, links } = await findUnsent(computer);
        // What was never sent would go with the database.
        if (!backup || rows.length + links.length > 0) return;
        const db = await copyDatabase(backup);
        await notePerhapsSent(db);
        computer.databases.set(group, db);
        computer.restart();
        // What was written since the backup is now a stranger's text, which by the service's clock may be the later one.
        const former = { ...computer };
        for (const change of changes) {
          if (change.by === computer && change.group === group) change.by = former;
        }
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

function expectNoLoss(group: Group, allChanges: Change[], { service: { log } }: Course) {
  const all = KINDS.flatMap((kind) => serverRows(group, kind)).filter((row) => !isDraft(row));
  const present = new Map(all.map((row) => [row.name, row]));
  expect(all.map(({ name }) => name)).toEqual([...present.keys()]);
  const changes = allChanges.filter((change) => change.group === group.short_name);
  for (const [name, ofRow] of Map.groupBy(changes, (change) => change.name)) {
    const row = present.get(name);
    const deletions = ofRow.filter(({ value }) => value === null);
    if (!row) {
      expectNotOlder(deletions, ofRow);
      if (name.startsWith("articles")) expectNoTextGone(ofRow, log);
      continue;
    }
    // Only what the service has dated later brings a deleted row back.
    expect(
      deletions.every(({ at }) => at <= row.updated_at),
      `${name} was deleted`,
    ).toBe(true);
    for (const field of FIELDS) {
      const ofField = ofRow.filter((change) => change.field === field);
      const winner = ofField.find(({ value }) => value === row[field]);
      expectNotOlder(winner ? [winner] : [], ofField);
      for (const [by, own] of Map.groupBy(ofField, (change) => change.by)) {
        const last = own.at(-1);
        // Whoever deletes a row gives up what he has written there.
        if (!last || last.value === row[field] || last.value === null) continue;
        expect(by !== winner?.by, `${name} has "${row[field]}" instead of the later "${last.value}"`).toBe(
          true,
        );
        const hasArrived = log.some(({ body }) => body.includes(`${last.value}"`));
        if (by && !hasArrived)
          expect(last.at <= row.updated_at, `"${last.value}" of ${name} is lost`).toBe(true);
      }
    }
  }
}

/** What was written into an article that is gone by now had reached it before, or has become an article of its own. */
function expectNoTextGone(ofArticle: Change[], log: Service["log"]) {
  const texts = ofArticle.filter(({ field }) => field === "text");
  for (const [by, own] of Map.groupBy(texts, (change) => change.by)) {
    const last = own.at(-1);
    if (!by || !last?.value) continue;
    const isReplaced = texts.some((other) => other.by !== by && other.value !== null && other.at >= last.at);
    const sentAt = log.findLastIndex(({ body }) => body.includes(`${last.value}"`));
    const sent = log[sentAt];
    const isRead = log.slice(sentAt).some(({ method, path }) => method === "DELETE" && path === sent?.path);
    expect(isReplaced || sent?.method === "POST" || isRead, `"${last.value}" went with its article`).toBe(
      true,
    );
  }
}

/** What somebody has written stands in its article, or in a draft, unless the writer of the next text had read it. */
function expectTexts(group: Group, allChanges: Change[], { steps }: Course) {
  // Nobody knows whether a text has arrived of which no answer told.
  const isCertain = !steps.some(({ act }) => act === "dropAnswer" || act === "restart");
  const texts = allChanges.filter(({ group: of, field }) => of === group.short_name && field === "text");
  const onServer = group.articles.map(({ content }) => content);
  for (const { value } of texts) {
    if (!value?.startsWith("text ")) continue;
    const count = onServer.filter((content) => content === value).length;
    if (!texts.some(({ seen }) => seen === value)) expect(count, `"${value}" is lost`).toBeGreaterThan(0);
    if (isCertain) expect(count, `"${value}" is there several times`).toBeLessThan(2);
  }
}

/** What has remained is not older than what was written on the service days later. */
function expectNotOlder(remained: Change[], all: Change[]) {
  const seen = all.findLast(({ by }) => by === null);
  const isOld = ({ at }: Change) => Date.parse(at) < Date.parse(seen?.at ?? "") - DAY_MS / 2;
  expect(remained.every(isOld), `"${seen?.value}" of ${seen?.name} was undone by something older`).toBe(
    false,
  );
}

/** A tag that was given and never taken away is there, unless one of the two rows was deleted. */
function expectLinks(group: Group, links: Link[], changes: Change[]) {
  const own = links.filter((link) => link.group === group.short_name);
  const isDeleted = (name: string) =>
    changes.some(
      (change) => change.group === group.short_name && change.name === name && change.value === null,
    );
  for (const { kind, name, tag } of own) {
    const same = own.filter((link) => link.name === name && link.tag === tag);
    if (isDeleted(name) || isDeleted(tag) || same.some(({ isAdded }) => !isAdded)) continue;
    const id = serverRows(group, kind).find((row) => row.name === name)?.id ?? 0;
    expect(tagsOf(group, kind, id).map((row) => nameAndHeading(row).name)).toContain(tag);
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
    databases,
    backups: new Map<string, SQLiteDatabase>(),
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

async function copyDatabase(db: SQLiteDatabase) {
  const folder = temporaryFolder();
  await db.runAsync("VACUUM INTO ?", `${folder}/copy.db`);
  return new SQLite({ folder }).openDatabaseAsync("copy.db");
}

async function findUnsent(computer: Computer) {
  const { tags, articles, documents, conferences } = computer;
  const ofRows = [tags, articles, documents, conferences].flatMap((kind) => [
    kind.getPendingPush(),
    kind.getPendingDelete(),
  ]);
  const ofLinks = [articles, documents, conferences].map((kind) => kind.getPendingTagPushes());
  return { rows: (await Promise.all(ofRows)).flat(), links: (await Promise.all(ofLinks)).flat() };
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
    ...nameAndHeading(row),
    text: row.description,
    updated_at: row.updated_at,
    sync_state: row.sync_state,
  }));
}

function serverRows(group: Pick<Group, Kind>, kind: Kind): Row[] {
  return group[kind].map((row) => ({
    id: row.id,
    ...nameAndHeading(row),
    text:
      (kind === "articles" && "content" in row ? row.content : "description" in row && row.description) ||
      null,
    updated_at: row.updated_at,
  }));
}

function nameAndHeading(row: { name: string } | { title: string }) {
  const [name = "", heading = ""] = ("name" in row ? row.name : row.title).split(": ");
  return { name, heading };
}

/** As a row has it, whatever its kind. */
function columnsOf(name: string, { heading, text }: Partial<Pick<Row, Field>>) {
  const title = heading === undefined ? undefined : `${name}: ${heading}`;
  return { name: title, title, description: text };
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

const byName = (a: NamedRow, b: NamedRow) => (a.name + a.text + a.id < b.name + b.text + b.id ? -1 : 1);

type NamedRow = Pick<Row, "name" | "text"> & { id: number | null };

/** Several have the name of one article. */
const isDraft = ({ name, heading }: Pick<Row, "name" | "heading">) =>
  (heading || name).endsWith("(заменённый текст)");
