import { expect, test, vi } from "vitest";

test.each([
  { room: { localId: 5, serverId: null }, shown: { name: "conference", conferenceId: 5 } },
  { room: { localId: null, serverId: "12" }, shown: { name: "conference", conferenceId: 5 } },
  { room: { localId: 12, serverId: 12 }, shown: { name: "conferences" } },
])("after the meeting of $room comes $shown", async ({ room, shown }) => {
  const conferences = [{ id: 5, server_id: 12 }];
  const domain = async (command: string) => (command === "conf.list" ? conferences : null);
  vi.stubGlobal("window", { desktop: { domain } });
  vi.stubGlobal("location", { hash: "" });
  const { createControllers } = await import("./createControllers.ts");
  const { workspace, links } = createControllers();
  await links.showClosedConference({ ...room, reason: "closed" });
  expect(workspace.get().tabs.tabs.map(({ view }) => view)).toEqual([shown]);
});
