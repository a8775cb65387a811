/*
 * Runs the article commands against a test service and compares what is kept here with what the
 * server has. Changes show in the local lists at once and travel to the server afterwards, so
 * local results are read directly while the server's state and the events are polled. The later
 * tests cover the cases in which both sides disagree: an article deleted by someone else, a
 * refused deletion, and a list that is older than the server's.
 */
import { expect, test } from "vitest";
import { addArticle } from "../../testing/service/articles.ts";
import { startCommands } from "../../testing/startCommands.ts";

test("an article is kept here at once and reaches the server on its own", async () => {
  const { dispatch, service } = await startCommands();
  await dispatch("tags.sync");
  const [first, second] = await dispatch("tags.list");
  const group = service.groups.get("sales");
  if (!group || !first || !second) throw new Error("The sample groups have changed");
  // Searches anew at each poll, and gives undefined once the article is gone, which the check
  // after the deletion relies on.
  const onServer = () => group.articles.find(({ title }) => title === "Скидки ёлкам");

  const fields = { title: "Скидки ёлкам" };
  const { id } = await dispatch("articles.save", { fields, tagIds: [first.id] });
  // The search ignores case for Cyrillic too, "ё" included.
  expect(await dispatch("articles.list", { search: "ЁЛК" })).toMatchObject([{ id, ...fields }]);
  // Neither value was given in the save, so these are what a new article gets.
  await expect.poll(onServer).toMatchObject({ status: "draft", access_level: "link" });

  const tagNames = async () => (await dispatch("articles.get", { id })).tags.map(({ name }) => name);
  // For tags, null keeps the present ones, a list replaces them, and leaving the field out removes
  // them all, as the three saves from here on show.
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
  // The rejection is turned into text so that the poll can compare it, and go on while the article
  // can still be read by its id.
  await expect.poll(() => dispatch("articles.get", { id }).catch(String)).toBe("Error: Статья не найдена");
});

// Three articles show three outcomes: the first save meets the deletion at once and fails, the
// second is made offline and ends as a new draft, and the third changes only the status, so no
// text needs rescuing.
test("what was written into an article that a colleague has deleted is copied, or stays as a draft of its writer", async () => {
  const { dispatch, service } = await startCommands();
  const { setPushTransport } = await import("./sinks.ts");
  const told: object[] = [];
  const tell = (news: object) => void told.push(news);
  // Collects the notices that would be shown to the user; the other methods do nothing.
  setPushTransport({ startService() {}, stopService() {}, catchUp: async () => true, tell });
  const group = service.groups.get("sales");
  for (const title of ["Отпуска", "Премии", "Командировки"]) if (group) addArticle(group, { title });
  await dispatch("tags.sync");
  const [first, second, third] = await dispatch("articles.list");
  const [tag] = await dispatch("tags.list");
  if (!group || !first || !second || !third || !tag) throw new Error("The sample groups have changed");
  // Changes only the service's own list, so the copy kept here doesn't know of the deletion yet.
  const removeOnServer = ({ server_id }: typeof first) => {
    group.articles = group.articles.filter(({ id }) => id !== server_id);
  };
  // Passes along the article as its writer saw it, and one tag, which the rescued draft is later
  // expected to carry.
  const save = (article: typeof first, fields: object) =>
    dispatch("articles.save", { id: article.id, fields, seen: article, tagIds: [tag.id] });

  removeOnServer(first);
  await expect(save(first, { description: "Час работы" })).rejects.toThrow("Скопируйте свой текст");

  // The order matters: both saves must be made while the server is away, and both articles removed
  // before the sync, so that the waiting changes meet articles that no longer exist.
  await service.goAway();
  await save(second, { description: "Час работы" });
  await save(third, { status: "archived" });
  await service.comeBack();
  removeOnServer(second);
  removeOnServer(third);
  await dispatch("tags.sync");
  const { title } = second;
  // The text written as a description becomes the content of the draft, and access is narrower
  // than the "link" of an ordinary new article.
  const draft = { title, content: "Час работы", status: "draft", access_level: "invitation_only" };
  await expect.poll(() => group.articles).toContainEqual(expect.objectContaining(draft));
  const listed = await dispatch("articles.list");
  expect(listed.map((article) => article.title)).not.toContain(third.title);
  const here = listed.find((article) => article.title === title);
  expect((await dispatch("articles.get", { id: here?.id ?? 0 })).tags).toMatchObject([{ name: tag.name }]);
  // Exactly one notice: the lost change of status isn't announced.
  expect(told).toEqual([expect.objectContaining({ title: `Статью «${title}» удалили`, group: "sales" })]);
});

test("an article that the server refuses to delete is back in the lists at once", async () => {
  const { dispatch, service, events, withWindowGroup } = await startCommands();
  const inLogistics = <Result>(run: () => Promise<Result>) => withWindowGroup("logistika", run);
  const list = () => inLogistics(() => dispatch("articles.list", {}));
  await inLogistics(() => dispatch("articles.list", { refresh: true }));
  // Waits until the server's list is here; before that there would be no article to delete.
  await expect.poll(() => events).toHaveLength(1);
  const [article] = await list();
  service.switches.push({ match: "DELETE", status: 403 });
  // The command itself doesn't fail on the refusal, which shows only in the next event.
  await inLogistics(() => dispatch("articles.delete", { id: article?.id ?? 0 }));
  await expect.poll(() => events).toHaveLength(2);
  // The whole article is compared, so it must return with the same id and fields.
  expect(await list()).toContainEqual(article);
});

test("a refreshed list is read again by the windows of its group when the server's is here", async () => {
  const { dispatch, service, events, withWindowGroup } = await startCommands();
  const inLogistics = (refresh: boolean) =>
    withWindowGroup("logistika", () => dispatch("articles.list", { refresh }));
  // A refreshing call doesn't wait for the server: it answers with what is kept here, which is
  // nothing at the start.
  expect(await inLogistics(true)).toEqual([]);
  await expect
    .poll(() => events)
    .toEqual([{ kind: "articles-updated", payload: { offline: false }, group: "logistika" }]);
  // After the event, a plain reading finds all that the server has.
  expect(await inLogistics(false)).toHaveLength(service.groups.get("logistika")?.articles.length ?? 0);
});
