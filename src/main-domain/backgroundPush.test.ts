/*
 * Makes a change to each kind of list while the server is away, and checks that it asks for an
 * early sync and that a refresh by the user delivers it. The rows of the table supply the change
 * and the refresh, and the test body takes them through one order: sync, disconnect, change,
 * reconnect, refresh.
 */
import { expect, test, vi } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";

type Domain = Awaited<ReturnType<typeof startCommands>>;
/**
 * `userRefresh` gets past the pause after a failed connection, and is what makes `backgroundPull`
 * push after its pull.
 */
const byUser = { refresh: true, userRefresh: true };

test.each([
  {
    list: "tags",
    change: ({ dispatch }: Domain) => dispatch("tags.save", { name: "Итоги" }),
    refresh: ({ dispatch }: Domain) => dispatch("tags.list", byUser),
  },
  {
    list: "articles",
    change: ({ dispatch }: Domain) => dispatch("articles.save", { fields: { title: "Итоги" } }),
    refresh: ({ dispatch }: Domain) => dispatch("articles.list", byUser),
  },
  {
    list: "documents",
    change: async ({ dispatch }: Domain) =>
      dispatch("docs.delete", { id: (await dispatch("docs.list")).items[0]?.id ?? 0 }),
    refresh: ({ dispatch }: Domain) => dispatch("docs.sync"),
  },
  {
    list: "conferences",
    change: ({ dispatch }: Domain) => dispatch("conf.save", { fields: { title: "Итоги" } }),
    refresh: ({ dispatch }: Domain) => dispatch("conf.list", byUser),
  },
  {
    list: "dialogs",
    change: async ({ dispatch }: Domain) =>
      dispatch("chat.deleteDialog", { dialogId: (await dispatch("chat.getDialogs", {}))[0]?.id ?? 0 }),
    refresh: ({ dispatch }: Domain) => dispatch("chat.startupPull", { userAction: true }),
  },
] as const)("a change of $list without a connection is sent soon after it, or by «Обновить»", async (row) => {
  const { list, change, refresh } = row;
  const domain = await startCommands();
  const { dispatch, service } = domain;
  // A mock that starts no sync, so what reaches the server later was sent by the refresh.
  const syncSoon = vi.fn();
  (await import("./sinks.ts")).setSyncSoon(syncSoon);
  await dispatch("sync.now");
  // Text, not the object itself, which the service may alter in place.
  const onServer = () => JSON.stringify(service.groups.get("sales")?.[list]);
  const before = onServer();
  await service.goAway();
  await change(domain);
  await expect.poll(() => syncSoon.mock.calls).toHaveLength(1);

  await service.comeBack();
  await refresh(domain);
  await expect.poll(onServer).not.toBe(before);
});
