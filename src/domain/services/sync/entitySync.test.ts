/*
 * Runs the syncs against a test server and checks what is left on both sides once the user and a
 * colleague have changed the same rows. startPulled gives three rows that are equal here and
 * there. The tests then move the clock by days, change rows here through the repositories and
 * there by writing straight into the group's arrays, and call pull or push. The days matter, since
 * push reads the server's list first only when a row has waited long or its answer is missing.
 * Failures are set in service.switches, and service.log shows which requests went out in which
 * order.
 */
import { afterEach, expect, test, vi } from "vitest";
import { addArticle } from "../../../../testing/service/articles.ts";
import { addConference } from "../../../../testing/service/conferences.ts";
import { addDocument } from "../../../../testing/service/documents.ts";
import { type Group, timeOfChange } from "../../../../testing/service/Group.ts";
import { addTag } from "../../../../testing/service/tags.ts";
import { startSync } from "../../../../testing/startSync.ts";
import { updateRow } from "../../db/updateRow.ts";
import { notePerhapsSent } from "./notePerhapsSent.ts";

/**
 * Each name is at once a repository that startSync returns, an array of the group and a part of
 * the server's path, so another kind has to fit all three.
 */
type Kind = "tags" | "articles" | "documents" | "conferences";
type ServerRow = { id: number; uuid: string; name?: string; title?: string };

const DAY_MS = 24 * 60 * 60 * 1000;
const KINDS: Kind[] = ["tags", "articles", "documents", "conferences"];

// The tests set the system time, which would otherwise stay moved for the next one and shift its
// day 0.
afterEach(() => void vi.useRealTimers());

/** As a colleague makes one. */
function add(group: Group, kind: Kind, title: string): ServerRow {
  const file = { filename: "a.pdf", type: "application/pdf", bytes: Buffer.from("a") };
  if (kind === "tags") return addTag(group, { name: title });
  if (kind === "articles") return addArticle(group, { title });
  if (kind === "documents") return addDocument(group, { title }, file, null);
  return addConference(group, { title, owner_id: 1 });
}

/**
 * Tags have a name and the others a title, so both are given. On a server row that got both,
 * titlesOf reads the name first, so a later change of its title alone would not show there.
 */
const titled = (title: string) => ({ name: title, title });

/** Three rows of a kind in the sales group, here as on the server, several days ago. */
async function startPulled(kind: Kind) {
  // Day 0 lies five days before the present, so the days 1 to 3 that the tests go to are still in
  // the past.
  const startMs = Date.now() - 5 * DAY_MS;
  const goToDay = (day: number) => vi.setSystemTime(startMs + day * DAY_MS);
  // Must come before startSync and the first rows, so that what they date by the clock belongs to
  // day 0.
  goToDay(0);
  const { group, service, db, ...sync } = await startSync();
  const rows = sync[kind];
  const { pull, push } = {
    tags: sync.tagSync,
    articles: sync.articleSync,
    documents: sync.documentSync,
    conferences: sync.conferenceSync,
  }[kind];
  // Leaves no other rows of this kind, so that the expected titles are complete and the ids start
  // at 1, as the test with the restored server needs.
  Object.assign(group, { [kind]: [] });
  // The order counts: tests take the first row for «Смета», and cut the list so that only «Отчёт»
  // remains.
  for (const title of ["Смета", "План", "Отчёт"]) add(group, kind, title);
  await pull();

  // Sorted, so that the order of rows here and on the server doesn't matter. Expected lists have
  // to be written in sorted order too.
  const titlesOf = (some: object[]) =>
    some.map((row) => ("name" in row ? row.name : "title" in row && row.title)).sort();
  const onServer = (title: string) => {
    const row = group[kind].find((some: ServerRow) => titlesOf([some])[0] === title);
    if (!row) throw new Error(`No ${title} on the server`);
    return row;
  };
  return {
    ...{ ...sync, group, service, db, goToDay, pull, push, onServer },
    // The row is looked up by the title that the server has now, not the one here. After an unsent
    // change from «Смета» to «Смета моя» it is still found only as «Смета»; once that is pushed,
    // only as «Смета моя».
    change: async (title: string, newTitle: string) =>
      rows.update((await rows.getByUuid(onServer(title).uuid))?.id ?? 0, titled(newTitle)),
    remove: async (title: string) => rows.softDelete((await rows.getByUuid(onServer(title).uuid))?.id ?? 0),
    titles: async () => ({ here: titlesOf(await rows.getAll()), onServer: titlesOf(group[kind]) }),
  };
}

test.each(KINDS)(
  "%s that have waited are sent only after the list, which later changes of others win",
  async (kind) => {
    const { group, service, goToDay, push, change, remove, onServer, titles } = await startPulled(kind);
    // Both are touched on day 0, so by day 2 they have waited long enough for push to ask for the
    // list first.
    await change("Смета", "Смета моя");
    await remove("План");
    goToDay(1);
    // Day 1 is later than the change and the deletion here, so both must give way: «План» comes
    // back and «Смета моя» is never sent.
    for (const title of ["Смета", "План"]) {
      Object.assign(onServer(title), titled(`${title} 2027`), { updated_at: timeOfChange(group) });
    }
    goToDay(2);
    await change("Отчёт", "Отчёт мой");
    const sent = async () => {
      const asked = service.log.length;
      // The first push fails along with its list. Only the requests it made are of interest, so
      // the error is dropped.
      await push().catch(() => {});
      // A conference is read on its own before it is replaced.
      const isMeant = ({ method, path }: { method: string; path: string }) =>
        path.includes(`/api/${kind}${method === "GET" ? "?" : ""}`);
      return service.log.slice(asked).filter(isMeant);
    };

    // Only the first list fails, and then no write may follow it. The second push gets its list
    // and sends just «Отчёт мой», the one change that is later than what others did.
    service.switches.push({ match: "GET", times: 1, status: 500 });
    expect(await sent()).toMatchObject([{ method: "GET" }]);
    const isWrite = expect.stringMatching(/PATCH|PUT/);
    expect(await sent()).toMatchObject([{ method: "GET" }, { method: isWrite }]);
    const all = ["Отчёт мой", "План 2027", "Смета 2027"];
    expect(await titles()).toEqual({ here: all, onServer: all });

    // Nothing has waited long any more, so this change goes out without a list before it.
    await change("Отчёт мой", "Отчёт");
    expect(await sent()).toMatchObject([{ method: isWrite }]);
  },
);

test.each(KINDS)(
  "of %s both remain, what was changed here and what others have written beside it",
  async (kind) => {
    const { group, goToDay, push, change, onServer, titles } = await startPulled(kind);
    // An article's text is called content on the server and description here. Either way it is a
    // field that the changes here don't touch.
    const text = kind === "articles" ? "content" : "description";
    const write = (title: string) =>
      Object.assign(onServer(title), { [text]: "На 2027 год", updated_at: timeOfChange(group) });
    // «План» is changed before the colleague writes and «Смета» after, so both orders are covered
    // by one push.
    await change("План", "План мой");
    goToDay(1);
    // These are the very objects in the group's array, so the last expectation sees what the push
    // has made of them.
    const rows = [write("План"), write("Смета")];
    goToDay(2);
    // This computer has not heard of the others yet.
    await change("Смета", "Смета моя");
    await push();
    const all = ["Отчёт", "План мой", "Смета моя"];
    expect(await titles()).toEqual({ here: all, onServer: all });
    expect(rows).toMatchObject([{ [text]: "На 2027 год" }, { [text]: "На 2027 год" }]);
  },
);

test.each([
  { kind: "articles", news: { status: "review", access_level: "partners" } },
  { kind: "conferences", news: { recording_mode: "audio_only", recurrence_rule: { everyDays: 3 } } },
] as const)(
  "of $kind with values that only a newer service knows all else is taken, and nothing older is sent",
  async ({ kind, news }) => {
    const { group, goToDay, pull, push, change, onServer, titles, syncLog } = await startPulled(kind);
    // «Смета» is changed here before the colleague, so his version wins. «Отчёт» is nobody else's
    // and must still go out, in spite of the unknown values beside it.
    await change("Смета", "Смета моя");
    await change("Отчёт", "Отчёт мой");
    goToDay(1);
    for (const title of ["Смета", "План"]) {
      Object.assign(onServer(title), news, titled(`${title} 2027`), { updated_at: timeOfChange(group) });
    }
    Object.assign(add(group, kind, "Акт"), news);
    goToDay(2);
    await pull();
    // The list was just read, so push needn't read it again for the rows that have waited.
    await push({ isListed: true });
    const all = ["Акт", "Отчёт мой", "План 2027", "Смета 2027"];
    expect(await titles()).toEqual({ here: all, onServer: all });
    expect(onServer("Смета 2027")).toMatchObject(news);
    // The newest entry comes first: the push, then the pull, which unknown values must not turn
    // into a failure.
    expect(await syncLog.getRecent(2)).toMatchObject([{ direction: "push" }, { status: "ok", error: null }]);
  },
);

type Day = {
  /** What the user writes. */
  here?: { title?: string; description?: string };
  /** What a colleague writes. */
  there?: { title?: string; content?: string };
  /**
   * Happens after the day's writes. For "backup restored" only the notes are made, with no real
   * backup. Nothing is pushed before the last day is over, except where an answer gets lost.
   */
  event?: "answer lost" | "list read" | "backup restored" | "version before";
};

// What is left is written as title and text, parted by a comma. In the first row «Моя» of day 1
// loses to «Коллеги» of day 2, while the text «мой» of day 3 stays, which gives «Коллеги, мой».
test.each<{ row: string; days: Day[]; clockAheadDays?: number; left: string }>([
  {
    row: "touched before and after a colleague",
    days: [{ here: { title: "Моя" } }, { there: { title: "Коллеги" } }, { here: { description: "мой" } }],
    left: "Коллеги, мой",
  },
  {
    row: "touched again in the same field",
    days: [{ here: { title: "Моя" } }, { there: { title: "Коллеги" } }, { here: { title: "Снова моя" } }],
    left: "Снова моя, старый",
  },
  {
    row: "that a colleague has changed after its answer was lost",
    days: [
      { here: { title: "Моя" }, event: "answer lost" },
      { there: { title: "Коллеги" } },
      { here: { description: "мой" } },
    ],
    left: "Коллеги, мой",
  },
  {
    row: "known to have arrived without an answer, whatever the clocks say",
    days: [
      { here: { title: "Моя" }, event: "answer lost" },
      { here: { description: "мой" }, event: "list read" },
      { there: { title: "Коллеги" } },
    ],
    clockAheadDays: -3,
    left: "Коллеги, мой",
  },
  {
    row: "written again after its answer was lost, with a colleague's text beside it",
    days: [
      { here: { title: "Моя" }, event: "answer lost" },
      { here: { title: "Снова моя" } },
      { there: { content: "коллеги" } },
    ],
    left: "Снова моя, коллеги",
  },
  {
    row: "that waits in a restored backup",
    days: [
      { here: { title: "Моя" } },
      { there: { title: "Коллеги" }, event: "backup restored" },
      { here: { description: "мой" } },
    ],
    left: "Коллеги, мой",
  },
  {
    row: "later than a colleague's title, while he goes on with the text",
    days: [
      { there: { title: "Коллеги" } },
      { here: { title: "Моя" }, event: "list read" },
      { there: { content: "коллеги" } },
    ],
    left: "Моя, коллеги",
  },
  {
    row: "changed by the version before, which knows of no notes",
    days: [{ here: { title: "Моя" } }, { event: "version before" }],
    left: "Моя, прежней версии",
  },
])("of a row $row each field keeps its later text", async ({ days, clockAheadDays = 0, left }) => {
  const { group, service, db, articles, goToDay, pull, push } = await startPulled("articles");
  const [row] = group.articles;
  if (!row) throw new Error("No article");
  // Pulled on day 0, so both sides start from a known text. Where nobody writes another one,
  // «старый» is what must remain.
  Object.assign(row, { content: "старый", updated_at: timeOfChange(group) });
  await pull();
  // Kept from the start, since the title by which the row could be looked up changes on the way.
  const { id = 0 } = (await articles.getByUuid(row.uuid)) ?? {};
  // Set only after the first pull, so the shift touches the colleague's later changes alone. At -3
  // his change on day 3 is dated day 0, before the user's own, and must win all the same.
  group.clockAheadMs = clockAheadDays * DAY_MS;

  for (const [day, { here, there, event }] of days.entries()) {
    // The entries count from 0, but day 0 is that of the first pull.
    goToDay(day + 1);
    if (here) await articles.update(id, here);
    if (there) Object.assign(row, there, { updated_at: timeOfChange(group) });
    if (event === "list read") await pull();
    if (event === "backup restored") await notePerhapsSent(db);
    if (event === "answer lost") {
      service.switches.push({ match: "PATCH", times: 1, fault: "drop-in-header" });
      // A lost connection ends the whole push, unlike an error that the server answers for one
      // row.
      await expect(push()).rejects.toMatchObject({ name: "NetworkError" });
    }
    if (event === "version before") {
      // Written past the repository, so nothing notes which field was changed, and the time has to
      // be set by hand. The row still waits because of the title from day 1.
      const change = { description: "прежней версии", updated_at: new Date().toISOString() };
      await updateRow(db, "articles", id, change);
    }
  }
  await push();
  expect(row).toMatchObject({ title: left.split(", ")[0], content: left.split(", ")[1] });
  // The local row must have taken the colleague's fields too, and have nothing left to send.
  expect(await articles.getById(id)).toMatchObject({
    title: row.title,
    description: left.split(", ")[1],
    sync_state: "synced",
  });
});

test("a list that is older than what was taken since changes nothing in a row that waits", async () => {
  const { group, articles, articleSync, goToDay, pull, change } = await startPulled("articles");
  const [row] = group.articles;
  if (!row) throw new Error("No article");
  // A copy, since the colleague's change is written into the same object below.
  const old = { ...row };
  await change("Смета", "Смета моя");
  goToDay(1);
  Object.assign(row, { content: "На 2027 год", updated_at: timeOfChange(group) });
  await pull();
  // Comes like an answer that left the server before the colleague wrote. It must neither take
  // back his text, which the pull brought, nor end the waiting of the title.
  await articleSync.applyServerRow(old);
  const both = { title: "Смета моя", description: "На 2027 год", sync_state: "pending_push" };
  expect(await articles.getByUuid(row.uuid)).toMatchObject(both);
});

test.each(KINDS)("%s whose ids a restored server has given to others are not sent, and go", async (kind) => {
  const { group, goToDay, push, change, remove, onServer, titles } = await startPulled(kind);
  const lost = [onServer("Смета"), onServer("План")];
  await change("Смета", "Смета моя");
  await remove("План");
  Object.assign(group, { [kind]: group[kind].slice(2) });
  // The new rows get the ids 1 and 2 of the lost ones but uuids of their own. Sent by id alone,
  // the change and the deletion would hit somebody else's rows.
  for (const { id } of lost) Object.assign(add(group, kind, `Новое ${id}`), { id });
  // By now the changes have waited, so push reads the list and learns that their rows are gone.
  goToDay(1);
  await push();
  const all = ["Новое 1", "Новое 2", "Отчёт"];
  expect(await titles()).toEqual({ here: all, onServer: all });
});

test.each([422, 500])(
  "a row that the server answers with %i holds up no other, and once it has waited goes out with the next sync",
  async (status) => {
    const { group, service, goToDay, pull, push, change, onServer } = await startPulled("articles");
    const { id } = onServer("Смета");
    // The first push uses up one of the two failures and the first round of the loop below the
    // other. The pushes between them must not try the row at all, or the count would no longer
    // fit.
    service.switches.push({ match: `PATCH /g/sales/api/articles/${id}`, status, times: 2 });
    await change("Смета", "Смета моя");
    await change("Отчёт", "Отчёт мой");
    await push();
    goToDay(1);
    await change("План", "План мой");
    await push();
    expect(group.articles).toMatchObject([{ title: "Смета" }, { title: "План мой" }, { title: "Отчёт мой" }]);
    const asked = service.log.length;
    await change("План мой", "План");
    await push();
    // Exactly one request, for «План»: the refused row causes neither a list nor another attempt.
    expect(service.log.slice(asked)).toMatchObject([{ method: "PATCH" }]);

    // After a list the refused row is tried again. The first round meets the second failure and
    // leaves «Смета», the next one gets «Смета моя» through.
    for (const title of ["Смета", "Смета моя"]) {
      await pull();
      await push({ isListed: true });
      expect(group.articles[0]).toMatchObject({ title });
    }
  },
);

test.each(KINDS)(
  "a deletion of %s at which the server fails holds up no other row, and is tried again with each sync",
  async (kind) => {
    const { service, goToDay, pull, push, change, remove, titles } = await startPulled(kind);
    service.switches.push({ match: "DELETE", status: 500, times: 2 });
    await remove("План");
    await change("Смета", "Смета моя");
    await push();
    const left = ["Отчёт", "Смета моя"];
    expect(await titles()).toEqual({ here: left, onServer: ["Отчёт", "План", "Смета моя"] });

    goToDay(1);
    const asked = service.log.length;
    await change("Отчёт", "Отчёт мой");
    await push();
    const isList = (path: string) => path.includes("?");
    // The failed deletion is left out until a list was read elsewhere, so this push neither
    // repeats it nor asks for a list because of it.
    expect(
      service.log.slice(asked).filter(({ method, path }) => method === "DELETE" || isList(path)),
    ).toEqual([]);
    // The first round fails once more and leaves three rows on the server, the second leaves two.
    // Here it is two throughout: a pull must not bring back a row whose deletion still waits.
    for (const onServer of [3, 2]) {
      await pull();
      await push({ isListed: true });
      expect(await titles()).toMatchObject({ here: { length: 2 }, onServer: { length: onServer } });
    }
  },
);

// Sent at once, no list is read first, so «Смета моя» is written over «Отчёт» on the server and
// takes its place here. A day later the list comes first and shows that the id belongs to «Отчёт»,
// so «Смета моя» goes.
test.each([
  { sent: "at once", days: 0, left: ["План", "Смета моя"] },
  { sent: "later", days: 1, left: ["Отчёт мой", "План"] },
])(
  "of two rows with one id of the server only the one that it knows stays, sent $sent",
  async ({ days, left }) => {
    const { group, goToDay, db, push, change, onServer, titles } = await startPulled("articles");
    // Has to come before the server loses «Смета», since change finds the row through it.
    await change("Смета", "Смета моя");
    // As earlier versions have left it.
    const { id } = onServer("Отчёт");
    await db.runAsync("UPDATE articles SET server_id = ? WHERE title = 'Смета моя'", [id]);
    group.articles.shift();
    goToDay(days);
    if (days) await change("Отчёт", "Отчёт мой");
    await push();
    expect(await titles()).toEqual({ here: left, onServer: left });
  },
);

const WRITES = ["POST", "PATCH", "PUT", "DELETE"];

test.each(["tags", "articles", "conferences"] as const)(
  "of %s whatever the user has no right to is taken back, what is new waits for the right, and he hears of each once",
  async (kind) => {
    const { service, told, pull, push, change, remove, titles, ...sync } = await startPulled(kind);
    const [old, all] = [await titles(), ["Акт", "Отчёт", "План", "Смета"]];
    // Without a number of times these stay until the switches are emptied below. Lists can still
    // be read.
    for (const match of WRITES) service.switches.push({ match, status: 403 });
    await change("Смета", "Смета моя");
    await remove("План");
    await sync[kind].create({ title: "Акт", name: "Акт" });
    const message = "Не хватает прав — попросите их у администратора группы.";
    // The forbidden change and the forbidden deletion are told together in one piece of news, the
    // new row in another, since it stays here and is sent again.
    const news = [
      { title: "Изменения не приняты: «План», «Смета моя»", message },
      { title: "Пока не отправлено: «Акт»", message },
    ];
    // The second round is refused the new row again but must add no news: told keeps everything
    // from before, so the same two entries mean silence.
    for (let round = 0; round < 2; round++) {
      await pull();
      await push({ isListed: true });
      expect(await titles()).toEqual({ here: all, onServer: old.onServer });
      expect(told).toEqual(news);
    }

    service.switches.length = 0;
    // Now «Акт» goes out from what has waited here, without having to be made again, and that it
    // arrived is no news.
    await push({ isListed: true });
    expect(await titles()).toEqual({ here: all, onServer: all });
    expect(told).toEqual(news);
  },
);
