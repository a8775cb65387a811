import { expect, test } from "vitest";
import { addArticle } from "../../../../testing/service/articles.ts";
import { startConnectedDomain } from "../../../../testing/startConnectedDomain.ts";

test("what was unsent in a restored backup is found on the server, row for row, or sent", async () => {
  const domain = await startConnectedDomain();
  const { service, articles, conferences, syncEngine, backupsCreate, backupsRestore } = domain;
  const group = service.groups.get("sales");
  if (!group) throw new Error("The sample groups have changed");
  const inSales = <Result>(task: () => Promise<Result>) => domain.withWindowGroup("sales", task);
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
  const domain = await startConnectedDomain();
  const { service, articles, articleSync, backupsCreate, backupsRestore } = domain;
  const group = service.groups.get("sales");
  if (!group) throw new Error("The sample groups have changed");
  const inSales = <Result>(task: () => Promise<Result>) => domain.withWindowGroup("sales", task);
  const count = group.articles.length;

  await inSales(articleSync.pull);
  const { uri } = await backupsCreate();
  const { id } = await inSales(() => articles.create({ title: "Скидки" }));
  service.switches.push({ match: "POST /g/sales/api/articles", times: 1, delayMs: 1000 });
  const push = inSales(articleSync.push);
  await expect.poll(() => service.log.at(-1)).toMatchObject({ method: "POST" });
  await backupsRestore({ uri });
  // The same number, as the backup knows of none that were given since.
  expect(await inSales(() => articles.create({ title: "Акции" }))).toMatchObject({ id });
  await push;
  await inSales(articleSync.push);
  expect(group.articles.slice(count).map(({ title }) => title)).toEqual(["Скидки", "Акции"]);
  expect(await inSales(articles.getAll)).toHaveLength(group.articles.length);
});
