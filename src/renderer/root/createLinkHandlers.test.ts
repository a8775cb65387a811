import { expect, test, vi } from "vitest";
import type { Group } from "./workspace.ts";

/** A window of the group "sales", and what it asks of the main process. */
async function openWindow({ hasForm = false, domain = async (_command: string): Promise<unknown> => null }) {
  const popOutTab = vi.fn(async () => ({ ok: true }));
  vi.stubGlobal("window", { desktop: { domain, popOutTab } });
  vi.stubGlobal("location", { hash: "" });
  vi.stubGlobal("document", { querySelectorAll: () => (hasForm ? [{ checkVisibility: () => true }] : []) });
  // Each window finds its own bridge when its modules are loaded.
  vi.resetModules();
  const { createControllers } = await import("./createControllers.ts");
  const { workspace, links } = createControllers();
  const groups = ["sales", "logistika"].map((short_name) => ({ short_name }) as Group);
  workspace.change((old) => ({ ...old, phase: "hub", groups, activeGroup: "sales" }));
  return { workspace, links, popOutTab, views: () => workspace.get().tabs.tabs.map(({ view }) => view) };
}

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
  expect(views()).toEqual([shown]);
});

test("a form that is being filled in stays when a notification is clicked", async () => {
  const domain = vi.fn(async () => null);
  const { links, popOutTab, views } = await openWindow({ hasForm: true, domain });
  links.openNotificationLink("korvan://documents?group=sales");
  await vi.waitFor(() => expect(views()).toEqual([{ name: "hub" }, { name: "documents" }]));
  const link = "korvan://chat?dialogId=1&group=logistika";
  links.openNotificationLink(link);
  // Only the new window can tell which dialog of its group that is.
  expect(popOutTab).toHaveBeenCalledWith({ name: "dialogs" }, "", "logistika", link);
  expect(domain).not.toHaveBeenCalledWith("switchGroup", "logistika");
});

test("an older notification of a group that was forgotten since leads nowhere, an invitation still does", async () => {
  const { workspace, links, views } = await openWindow({});
  links.openNotificationLink("korvan://documents?group=forgotten");
  links.openNotificationLink("korvan://conference?h=abcdef&k=guest&group=forgotten");
  expect(views()).toEqual([{ name: "hub" }]);
  expect(workspace.get().joinLink).toContain("/guest/abcdef");
});
