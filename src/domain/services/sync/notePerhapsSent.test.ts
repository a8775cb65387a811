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
