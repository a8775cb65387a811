/*
 * Tests which tabs remain and which one comes to the front when a link, a notification, a closed
 * meeting or the tabs of a closed window arrive. openWindow stubs the globals, loads the real
 * controllers and puts a signed-in state into their store. The tests then call the link handlers
 * and read the result from the store and from the mocked bridge. In the made-up rows local and
 * server ids differ, so mixing them up would show.
 */
import { isDeepStrictEqual } from "node:util";
import { expect, test, vi } from "vitest";
import type { Group } from "./workspace.ts";

/** A window of the group "sales", and what it asks of the main process. */
async function openWindow({ hasForm = false, domain = async (_command: string): Promise<unknown> => null }) {
  const popOutTab = vi.fn(async () => ({ ok: true }));
  const focusAppWindow = vi.fn(async () => ({ ok: true }));
  const inNoOtherWindow = async () => ({ ok: true, items: [] });
  // Entity "3" is the only one that another window, number 2, claims to show. Ids are compared as
  // strings.
  const findOpenEntity = async (_kind: string, id: string) => ({
    ok: true,
    items: id === "3" ? [{ windowId: 2, title: "" }] : [],
  });
  // A real EventTarget, so that code may add listeners to the window as it would in a browser.
  vi.stubGlobal(
    "window",
    Object.assign(new EventTarget(), {
      desktop: { domain, popOutTab, livePopoutTabs: inNoOtherWindow, findOpenEntity, focusAppWindow },
    }),
  );
  vi.stubGlobal("location", { hash: "" });
  // Whatever the selector, the page has either one visible element or none; this is how a test
  // says that a form is open.
  vi.stubGlobal("document", { querySelectorAll: () => (hasForm ? [{ checkVisibility: () => true }] : []) });
  // Each window finds its own bridge when its modules are loaded.
  vi.resetModules();
  // Imported only now, after the stubs and the module reset. An import at the top of the file
  // would load the modules before the bridge exists.
  const { createControllers } = await import("./createControllers.ts");
  const { workspace, links, navigation } = createControllers();
  const groups = ["sales", "logistika"].map((short_name) => ({ short_name }) as Group);
  // Sets the state directly, without a sign-in: two groups are known and "sales" is active.
  workspace.change((old) => ({ ...old, phase: "hub", groups, activeGroup: "sales" }));
  // Reads the store on each call, so it can be polled while a handler is still at work.
  const views = () => workspace.get().tabs.tabs.map(({ view }) => view);
  return { workspace, links, navigation, popOutTab, focusAppWindow, views };
}

// The only row has local id 5 and server id 12. A server id "12" finds conference 5 even as a
// string. Local id 12 matches no row and leads to the list, although the server id would match.
// With comesBack false the hub stays.
test.each([
  { room: { localId: 5, serverId: null }, shown: { name: "conference", conferenceId: 5 } },
  { room: { localId: null, serverId: "12" }, shown: { name: "conference", conferenceId: 5 } },
  { room: { localId: 12, serverId: 12 }, shown: { name: "conferences" } },
  { room: { localId: 5, serverId: 12 }, comesBack: false, shown: { name: "hub" } },
])("after the meeting of $room comes $shown", async ({ room, comesBack = true, shown }) => {
  const conferences = [{ id: 5, server_id: 12 }];
  const domain = async (command: string) => (command === "conf.list" ? conferences : null);
  const { links, views } = await openWindow({ domain });
  await links.showClosedConference({ ...room, reason: "closed", comesBack });
  // The whole list is compared: the view takes the place of the hub and no second tab appears.
  expect(views()).toEqual([shown]);
});

// "instead" is the view whose tab turns into the front one. Dialog 70 is local 7 and already has a
// tab, so nothing changes but the front. Dialog 80 is local 8 and has none, so the plain "dialogs"
// tab becomes it.
test.each([
  { link: "chat?dialogId=70", front: { name: "dialogs", dialogId: 7 } },
  { link: "conference?id=50", front: { name: "conference", conferenceId: 5 } },
  { link: "documents", front: { name: "documents" } },
  { link: "chat?dialogId=80", front: { name: "dialogs", dialogId: 8 }, instead: { name: "dialogs" } },
  {
    link: "conference?id=60",
    front: { name: "conference", conferenceId: 6 },
    instead: { name: "conferences" },
  },
])("$link opens where it stands already", async ({ link, front, instead }) => {
  // Server ids are ten times the local ones, so 50 in a link has to end as conference 5.
  const answers: Record<string, unknown> = {
    "chat.getDialogs": [7, 8].map((id) => ({ id, server_id: 10 * id })),
    "conf.list": [5, 6].map((id) => ({ id, server_id: 10 * id })),
  };
  const { workspace, links, navigation, views } = await openWindow({
    domain: async (command) => answers[command] ?? null,
  });
  // Document 9 is opened last, so none of the expected views is in front yet. The documents stand
  // there with and without a tag, and the plain link has to find the one without.
  for (const view of [
    { name: "dialogs", dialogId: 7 },
    { name: "dialogs" },
    { name: "conferences" },
    { name: "conference", conferenceId: 5 },
    { name: "documents", tagId: 1 },
    { name: "documents" },
    { name: "document", documentId: 9 },
  ] as const) {
    navigation.openViewTab(view);
  }
  const before = views();
  // The handler looks ids up asynchronously and is not awaited, hence the polling below.
  links.openLink(`korvan://${link}`);
  const shown = () => {
    const { tabs, activeTabId } = workspace.get().tabs;
    return tabs.find(({ id }) => id === activeTabId)?.view;
  };
  await vi.waitFor(() => expect(shown()).toEqual(front));
  // Without "instead" no view equals undefined, so the list must be exactly as it was.
  expect(views()).toEqual(before.map((view) => (isDeepStrictEqual(view, instead) ? front : view)));
});

// A document or a chosen dialog keeps its tab and the newcomer gets another. With document 9 in
// front the tabs become hub, document 9, dialog 8; with a list of documents in front they are only
// hub and dialog 8.
test.each([
  { inFront: { name: "document", documentId: 9 }, stays: true },
  { inFront: { name: "dialogs", dialogId: 7 }, stays: true },
  { inFront: { name: "documents", tagId: 1 }, stays: false },
] as const)("$inFront stays ($stays) when something else comes", async ({ inFront, stays }) => {
  // The same row answers every command, so 80 leads to local 8 for dialogs and conferences alike.
  const rows = [{ id: 8, server_id: 80 }];
  const { workspace, links, navigation, views } = await openWindow({ domain: async () => rows });
  const { tabs } = workspace.get();
  const comings = [
    { view: { name: "dialogs", dialogId: 8 }, come: () => links.openLink("korvan://chat?dialogId=80") },
    {
      view: { name: "conference", conferenceId: 8 },
      come: () => links.openLink("korvan://conference?id=80"),
    },
    {
      view: { name: "conference", conferenceId: 8 },
      come: () => links.showClosedConference({ localId: 8, serverId: 80, reason: "closed", comesBack: true }),
    },
  ];
  for (const { view, come } of comings) {
    // Puts back the tabs from before the loop, so each arrival starts from the same place.
    workspace.change((old) => ({ ...old, tabs }));
    navigation.openViewTab(inFront);
    come();
    await vi.waitFor(() => expect(views()).toEqual([{ name: "hub" }, ...(stays ? [inFront] : []), view]));
    // The newcomer is the last tab and also the active one.
    expect(workspace.get().tabs.activeTabId).toBe(workspace.get().tabs.tabs.at(-1)?.id);
  }
});

test("a dialog that another window shows comes forward there, and here all stays as it is", async () => {
  const { workspace, links, focusAppWindow, views } = await openWindow({
    hasForm: true,
    // Server id 30 becomes local id 3, the one that window 2 reports as open.
    domain: async () => [{ id: 3, server_id: 30 }],
  });
  links.openLink("korvan://chat?dialogId=30");
  await vi.waitFor(() => expect(focusAppWindow).toHaveBeenCalledWith(2));
  expect(views()).toEqual([{ name: "hub" }]);
  // The other window is brought forward without the question that this field would raise.
  expect(workspace.get().openElsewhere).toBeNull();
});

test("a form that is being filled in stays when a notification is clicked", async () => {
  const domain = vi.fn(async () => null);
  const { links, popOutTab, views } = await openWindow({ hasForm: true, domain });
  links.openNotificationLink("korvan://documents?group=sales");
  // A link to the window's own group adds a tab beside the hub, and the form does not prevent
  // that.
  await vi.waitFor(() => expect(views()).toEqual([{ name: "hub" }, { name: "documents" }]));
  const link = "korvan://chat?dialogId=1&group=logistika";
  // Nothing is awaited before the next check, so the new window has to be asked for within this
  // very call.
  links.openNotificationLink(link);
  // Only the new window can tell which dialog of its group that is.
  expect(popOutTab).toHaveBeenCalledWith({ name: "dialogs" }, "", "logistika", link);
  // The group of this window must not change under the form.
  expect(domain).not.toHaveBeenCalledWith("switchGroup", "logistika");
});

test("the tab of a closed window waits in its group, and the user stays in his", async () => {
  const domain = vi.fn(async () => null);
  const { workspace, links, views } = await openWindow({ domain });
  const view = { name: "document", documentId: 5 } as const;
  // The tab belongs to a group that is not active here, so it is put into that group's own set,
  // behind a hub tab.
  links.takeBackTabs({ items: [{ view, title: "Договор" }], group: "logistika" });
  expect(workspace.get().tabSets.logistika?.tabs).toMatchObject([{ view: { name: "hub" } }, { view }]);
  expect(views()).toEqual([{ name: "hub" }]);
  // No command at all reaches the main process, so the group was not switched even for a moment.
  expect(domain).not.toHaveBeenCalled();
});

test("an older notification of a group that was forgotten since leads nowhere, an invitation still does", async () => {
  const { workspace, links, views } = await openWindow({});
  // The group is neither "sales" nor "logistika", the two this window knows.
  links.openNotificationLink("korvan://documents?group=forgotten");
  // An invitation carries its own h and k, so the unknown group does not stop it. Both return in
  // joinLink, with k before h.
  links.openNotificationLink("korvan://conference?h=abcdef&k=guest&group=forgotten");
  expect(views()).toEqual([{ name: "hub" }]);
  expect(workspace.get().joinLink).toContain("/guest/abcdef");
});
