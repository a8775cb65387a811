/*
 * Runs the tag, article and list calls of a client against the test service that startClient
 * supplies with it. The last entry of service.log shows what a call sent, and the returned value
 * or the rejection shows what the client made of the answer. Answers that a test needs to dictate
 * are queued in service.switches before the call that is to meet them.
 */
import { expect, test } from "vitest";
import { startClient } from "../../../../testing/startClient.ts";

test("tags are written, linked and taken away", async () => {
  const { service, savrionClient } = await startClient();
  const tag = await savrionClient.createTag({ name: "Акции" });
  expect(service.log.at(-1)?.body).toBe('{"name":"Акции","description":null}');
  await expect(savrionClient.createTag({ name: "Акции" })).rejects.toMatchObject({ status: 409 });
  // The name is not given, so it is undefined and JSON drops the key, while an explicit null is
  // sent.
  await savrionClient.updateTag(tag.id, { description: null });
  expect(service.log.at(-1)?.body).toBe('{"description":null}');
  await savrionClient.addParentTags(tag.id, [1, 3]);
  await savrionClient.removeParentTag(tag.id, 3);
  // The link went away with the first removal, so the second finds nothing.
  await expect(savrionClient.removeParentTag(tag.id, 3)).rejects.toMatchObject({ status: 404 });

  expect(await savrionClient.getTags({ search: "акц" })).toMatchObject({ total: 1, items: [{ id: tag.id }] });
  await savrionClient.deleteTag(tag.id);
  await savrionClient.getTags({ search: "" });
  // An empty search leaves no parameter in the address; page and limit are the defaults of
  // getTags.
  expect(service.log.at(-1)?.path).toBe("/g/sales/api/tags?page=1&limit=50");
});

test("an article's text goes out and comes back as its description", async () => {
  const { service, savrionClient } = await startClient();
  const article = await savrionClient.createArticle({ title: "Отпуск", description: "В июле" });
  expect(article.description).toBe("В июле");
  // The call names only title and description; status and access_level are added on the way out.
  expect(JSON.parse(service.log.at(-1)?.body ?? "")).toEqual({
    title: "Отпуск",
    description: "В июле",
    status: "draft",
    access_level: "link",
  });
  expect(await savrionClient.updateArticle(article.id, { description: "" })).toMatchObject({
    description: "",
  });
  await savrionClient.addArticleTags(article.id, [1, 2]);
  await savrionClient.removeArticleTag(article.id, 2);
  const { items } = await savrionClient.getArticles({ search: "отпуск" });
  expect(items).toMatchObject([{ title: "Отпуск", description: "" }]);
  await savrionClient.deleteArticle(article.id);
  await expect(savrionClient.deleteArticle(article.id)).rejects.toMatchObject({ status: 404 });

  // What other servers answer: `content` counts, also when it is empty.
  const answers = ['{"content":null,"description":"y"}', '{"content":"x","description":"y"}', "{}", "null"];
  for (const body of answers) service.switches.push({ match: "PATCH", times: 1, status: 200, body });
  const descriptions = [];
  // The fourth answer is null and stays null, hence the "?." and the undefined at the end of the
  // expected list.
  for (const _ of answers) descriptions.push((await savrionClient.updateArticle(1, {}))?.description);
  expect(descriptions).toEqual(["y", "x", null, undefined]);
});

test("what is no list is not taken for an empty one", async () => {
  const { service, savrionClient } = await startClient();
  for (const body of ["starting", "", '{"status":"starting"}']) {
    // The three calls below use these answers up in order: text that is no JSON, nothing at all,
    // and an object without a list.
    service.switches.push({ times: 1, status: 200, body });
  }
  const failure = {
    name: "ServerError",
    message: "Сервер прислал непонятный ответ — попробуйте ещё раз через минуту",
  };
  await expect(savrionClient.getTags()).rejects.toMatchObject(failure);
  await expect(savrionClient.listDocuments()).rejects.toMatchObject(failure);
  await expect(savrionClient.getConferences()).rejects.toMatchObject(failure);
});
