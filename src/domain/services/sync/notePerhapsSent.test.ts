import { expect, test } from "vitest";
import { addArticle } from "../../../../testing/service/articles.ts";
import { startConnectedDomain } from "../../../../testing/startConnectedDomain.ts";

async function startSales() {
  const domain = await startConnectedDomain();
  const { service, withWindowGroup, backupsRestore } = domain;
  const group = service.groups.get("sales");
  if (!group) throw new Error("The sample groups have changed");
  const inSales = <Result>(task: () => Promise<Result>) => withWindowGroup("sales", task);

  /** Puts the backup back while the run waits for the answer to its request. */
  async function restoreDuring(method: string, run: () => Promise<unknown>, uri: string) {
    service.switches.push({ match: `${method} /g/sales/api/articles`, times: 1, delayMs: 1000 });
    const running = inSales(run);
    await expect.poll(() => service.switches.at(-1)).toMatchObject({ times: 0 });
    await backupsRestore({ uri });
    return { running };
  }

  return { ...domain, group, inSales, restoreDuring };
}

test("what was unsent in a restored backup is found on the server, row for row, or sent", async () => {
  const { group, inSales, articles, conferences, syncEngine, backupsCreate, backupsRestore } =
    await startSales();
  const sync = () => inSales(() => syncEngine.runAll());
  const titles = () => [...group.articles, ...group.conferences].map(({ title }) => title).sort();

  await sync();
  const articleIds: number[] = [];
  await inSales(async () => {
    for (const title of ["Скидки", "Скидки", "Акции", "Черновик"]) {
      articleIds.push((await articles.create({ title })).id);
    }
    await conferences.create({ title: "Итоги" });
  });
  const { uri } = await backupsCreate();
  await sync();
  const sent = titles();

  await backupsRestore({ uri });
  const [, , changedId = 0, deletedId = 0] = articleIds;
  await inSales(async () => {
    await articles.update(changedId, { title: "Акции года" });
    await articles.softDelete(deletedId);
  });
  await sync();
  expect(titles()).toEqual(sent.map((title) => (title === "Акции" ? "Акции года" : title)));
  expect(await inSales(articles.getPendingPush)).toEqual([]);
  expect(await inSales(articles.getAll)).toHaveLength(group.articles.length);

  // Without a restore, two people who write the same keep both.
  addArticle(group, { title: "Повестка" });
  await inSales(() => articles.create({ title: "Повестка" }));
  await sync();
  expect(titles().filter((title) => title === "Повестка")).toHaveLength(2);
});

test("a new row that is on its way while an older backup is restored stays on the server, beside what is written next", async () => {
  const { group, inSales, articles, articleSync, backupsCreate, restoreDuring } = await startSales();
  const count = group.articles.length;

  await inSales(articleSync.pull);
  const { uri } = await backupsCreate();
  await inSales(() => articles.create({ title: "Скидки" }));
  const { running } = await restoreDuring("POST", articleSync.push, uri);
  // It gets the same number, as the backup knows of none that were given since.
  await inSales(() => articles.create({ title: "Акции" }));
  await running;
  await inSales(articleSync.push);
  expect(group.articles.slice(count).map(({ title }) => title)).toEqual(["Скидки", "Акции"]);
  await inSales(articleSync.pull);
  expect(await inSales(articles.getAll)).toHaveLength(group.articles.length);
});

test("a row that was unsent in a backup is found also on a list that is on its way during the restore", async () => {
  const { group, inSales, articles, articleSync, backupsCreate, restoreDuring } = await startSales();
  await inSales(() => articles.create({ title: "Скидки" }));
  const { uri } = await backupsCreate();
  await inSales(articleSync.push);
  const { running } = await restoreDuring("GET", articleSync.pull, uri);
  await running;
  await inSales(articleSync.push);
  expect(group.articles.filter(({ title }) => title === "Скидки")).toHaveLength(1);
  expect(await inSales(articles.getAll)).toHaveLength(group.articles.length);
});
