import { expect, test } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";

test("an article is kept here at once and reaches the server on its own", async () => {
  const { dispatch, service } = await startCommands();
  await dispatch("tags.sync");
  const [first, second] = await dispatch("tags.list");
  const group = service.groups.get("sales");
  if (!group || !first || !second) throw new Error("The sample groups have changed");
  const onServer = () => group.articles.find(({ title }) => title === "Скидки ёлкам");

  const fields = { title: "Скидки ёлкам" };
  const { id } = await dispatch("articles.save", { fields, tagIds: [first.id] });
  expect(await dispatch("articles.list", { search: "ЁЛК" })).toMatchObject([{ id, ...fields }]);
  await expect.poll(onServer).toMatchObject({ status: "draft", access_level: "link" });

  const tagNames = async () => (await dispatch("articles.get", { id })).tags.map(({ name }) => name);
  await dispatch("articles.save", { id, fields: { status: "published" }, tagIds: null });
  expect(await tagNames()).toEqual([first.name]);
  await dispatch("articles.save", { id, tagIds: [second.id] });
  expect(await tagNames()).toEqual([second.name]);
  await dispatch("articles.save", { id });
  expect(await tagNames()).toEqual([]);
  await expect.poll(onServer).toMatchObject({ status: "published" });

  await dispatch("articles.delete", { id });
  expect(await dispatch("articles.list", { search: "ёлк" })).toEqual([]);
  await expect.poll(onServer).toBeUndefined();
  await expect.poll(() => dispatch("articles.get", { id }).catch(String)).toBe("Error: Статья не найдена");
});

test("an article that the server refuses to delete is back in the lists at once", async () => {
  const { dispatch, service, events, withWindowGroup } = await startCommands();
  const inLogistics = <Result>(run: () => Promise<Result>) => withWindowGroup("logistika", run);
  const list = () => inLogistics(() => dispatch("articles.list", {}));
  await inLogistics(() => dispatch("articles.list", { refresh: true }));
  await expect.poll(() => events).toHaveLength(1);
  const [article] = await list();
  service.switches.push({ match: "DELETE", status: 403 });
  await inLogistics(() => dispatch("articles.delete", { id: article?.id ?? 0 }));
  await expect.poll(() => events).toHaveLength(2);
  expect(await list()).toContainEqual(article);
});

test("a refreshed list is read again by the windows of its group when the server's is here", async () => {
  const { dispatch, service, events, withWindowGroup } = await startCommands();
  const inLogistics = (refresh: boolean) =>
    withWindowGroup("logistika", () => dispatch("articles.list", { refresh }));
  expect(await inLogistics(true)).toEqual([]);
  await expect
    .poll(() => events)
    .toEqual([{ kind: "articles-updated", payload: { offline: false }, group: "logistika" }]);
  expect(await inLogistics(false)).toHaveLength(service.groups.get("logistika")?.articles.length ?? 0);
});
