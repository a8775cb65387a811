/*
 * Follows tags from the commands of a window to the local list and on to a test service. Saving
 * and deleting are checked twice: at once in `tags.list` or `tags.parents`, and by polling on the
 * service, since the sending happens later without a further command. Other tests make the service
 * fail, go away or gain a rival tag, and check what the windows and the user are told.
 */
import { expect, test } from "vitest";
import { addTag, tagsOf } from "../../testing/service/tags.ts";
import { startCommands } from "../../testing/startCommands.ts";

test("a tag and its parents are kept here at once and reach the server on their own", async () => {
  const { dispatch, service } = await startCommands();
  await dispatch("tags.sync");
  const group = service.groups.get("sales");
  const [first, second] = await dispatch("tags.list");
  if (!group || !first || !second) throw new Error("The sample groups have changed");

  // The blanks are there to be trimmed: the name loses them, and a description of nothing else
  // becomes null.
  const form = { name: " Акции ", description: " ", parentIds: [first.id] };
  const { id } = await dispatch("tags.save", form);
  expect(await dispatch("tags.list", { search: "Акц" })).toMatchObject([
    { name: "Акции", description: null },
  ]);
  const onServer = () => group.tags.find(({ name }) => name === "Акции");
  // Until the tag has arrived its id is unknown; 0 stands in for it, and the poll asks again.
  const parents = () => tagsOf(group, "tags", onServer()?.id ?? 0).map(({ name }) => name);
  await expect.poll(parents).toEqual([first.name]);

  await dispatch("tags.save", { id, name: "Акции", parentIds: [second.id] });
  expect(await dispatch("tags.parents", { id })).toMatchObject([{ id: second.id }]);
  await expect.poll(parents).toEqual([second.name]);
  // Null leaves the parents alone, so the second one stays. Leaving the field out, as in the next
  // save, removes them all.
  await dispatch("tags.save", { id, name: "Акции", parentIds: null });
  expect(await dispatch("tags.parents", { id })).toMatchObject([{ id: second.id }]);
  await dispatch("tags.save", { id, name: "Акции" });
  expect(await dispatch("tags.parents", { id })).toEqual([]);

  await dispatch("tags.delete", { id });
  expect(await dispatch("tags.list", { search: "Акц" })).toEqual([]);
  await expect.poll(onServer).toBeUndefined();
});

test("tags that are saved and deleted while a sync runs reach the server before its end", async () => {
  const { dispatch, service, syncEngine } = await startCommands();
  await dispatch("tags.sync");
  const tags = service.groups.get("sales")?.tags ?? [];
  const [first] = await dispatch("tags.list");
  // Holds up the sync after its tags.
  service.switches.push({ match: "/api/documents", times: 1, delayMs: 2000 });
  const asked = service.log.length;
  for (const name of ["Акции", "Скидки"]) await dispatch("tags.save", { name });
  // Once documents are asked for, the running sync is past its tags. Whatever is saved from here
  // on needs another round of them.
  await expect
    .poll(() => service.log.slice(asked).some(({ path }) => path.includes("/api/documents")))
    .toBe(true);
  await dispatch("tags.save", { name: "Цены 2027" });
  // The no-break space in the search must match the ordinary one in the name.
  expect(await dispatch("tags.list", { search: "Цены\u00a02027" })).toHaveLength(1);
  await dispatch("tags.delete", { id: first?.id ?? 0 });

  const names = () => tags.map(({ name }) => name);
  await expect.poll(names).toEqual(expect.arrayContaining(["Акции", "Скидки", "Цены 2027"]));
  await expect.poll(names).not.toContain(first?.name);
  // Documents are held for two seconds, so a sync still running here shows that the late changes
  // did not wait for its end.
  expect(syncEngine.isSyncing).toBe(true);
});

test("a tag without a name is refused and leaves nothing", async () => {
  const { dispatch } = await startCommands();
  // A name of blanks alone counts as missing.
  await expect(dispatch("tags.save", { name: "  " })).rejects.toThrow("Введите название тега");
  expect(await dispatch("tags.list", { search: " " })).toEqual([]);
});

test("a refreshed list tells its windows when the server's is here, and how the server has failed", async () => {
  const { dispatch, service, events, withWindowGroup } = await startCommands();
  const refresh = async (userRefresh = false) => {
    await withWindowGroup("logistika", () => dispatch("tags.list", { refresh: true, userRefresh }));
    // What waits here is sent for the user, too.
    await expect.poll(() => events).toHaveLength(userRefresh ? 2 : 1);
    // Empties the shared list, so the count in the next call starts from zero, and returns only
    // the event of the refresh itself.
    return events.splice(0).slice(0, 1);
  };
  const event = (payload: object) => [{ kind: "tags-updated", payload, group: "logistika" }];
  const isHere = event({ offline: false });
  expect(await refresh()).toEqual(isHere);
  service.switches.push({ match: "/api/tags", times: 1, status: 500 });
  const failure = "Сервер недоступен или ошибся — попробуйте ещё раз через минуту";
  // The server did answer, if badly, so `offline` stays false and only the failure is told. With
  // the service gone, below, it is true.
  expect(await refresh()).toEqual(event({ offline: false, failure }));

  await service.goAway();
  const isLost = event({ offline: true, failure: expect.stringContaining("Нет соединения") });
  expect(await refresh()).toEqual(isLost);
  await service.comeBack();
  const asked = service.log.length;
  expect(await refresh()).toEqual(isLost);
  // The service is back, yet a refresh that the user didn't ask for repeats the lost state without
  // sending a request. Only `userRefresh` tries again at once.
  expect(service.log).toHaveLength(asked);
  // Once the user has reached it, it is there for everybody.
  expect(await refresh(true)).toEqual(isHere);
  expect(await refresh()).toEqual(isHere);
});

test("no tag gets the name of another, though that was just made elsewhere, or the line was broken", async () => {
  const { dispatch, service, syncEngine } = await startCommands();
  const { setPushTransport } = await import("./sinks.ts");
  const told: object[] = [];
  const tell = (news: object) => void told.push(news);
  // `tellUser` hands its news to this transport, so `told` collects what the user would read,
  // along with the group.
  setPushTransport({ startService() {}, stopService() {}, catchUp: async () => true, tell });
  await dispatch("tags.sync");
  const group = service.groups.get("sales");
  const [tag] = await dispatch("tags.list");
  if (!group || !tag) throw new Error("The sample groups have changed");
  const rename = (name: string, fields: object = {}) =>
    dispatch("tags.save", { id: tag.id, name, ...fields, seen: tag, parentIds: null });

  // Added on the server alone, after the last sync: the local list doesn't know the name, and the
  // rename must be refused all the same.
  addTag(group, { name: "Акты" });
  await expect(rename("Акты")).rejects.toThrow("Тег «Акты» уже есть");

  await service.goAway();
  // With no server to ask, the rename is accepted here and waits.
  await rename("Акты 2027", { description: "За год" });
  // A sync still under way could deliver the rename before the rival tag exists, and there would
  // be no clash.
  await expect.poll(() => syncEngine.isSyncing).toBe(false);
  await service.comeBack();
  addTag(group, { name: "Акты 2027" });
  await dispatch("tags.sync");
  // Only the clashing field is given up: the name returns to the old one, while the description
  // from the same save is kept, both here and on the server.
  const stored = { name: tag.name, description: "За год" };
  expect((await dispatch("tags.list")).find(({ id }) => id === tag.id)).toMatchObject(stored);
  expect(group.tags.find(({ id }) => id === tag.server_id)).toMatchObject(stored);
  expect(told).toEqual([
    {
      title: "Тег «Акты 2027» уже есть",
      message: `Поэтому тег «${tag.name}» не переименован.`,
      group: "sales",
    },
  ]);
});
