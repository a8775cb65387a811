import { expect, test, vi } from "vitest";

test("a conference room that closes is told only in the group that it was opened in", async () => {
  const closed = vi.fn();
  let close: (room: object) => void = () => {};
  vi.stubGlobal("window", {
    desktop: {
      reportActiveGroup: () => {},
      openConferenceRoom: async () => ({ ok: true }),
      onConferenceRoomClosed: (callback: typeof close) => {
        close = callback;
      },
    },
  });
  const bridge = await import("./desktopBridge.ts");
  bridge.onConferenceRoomClosed(closed);
  bridge.reportActiveGroup("sales");
  await bridge.openConferenceRoom("https://127.0.0.1/", 5);

  const room = { localId: 5, serverId: null, reason: "ended" };
  bridge.reportActiveGroup("logistika");
  close(room);
  expect(closed).not.toHaveBeenCalled();
  bridge.reportActiveGroup("sales");
  close(room);
  expect(closed).toHaveBeenCalledWith(room);
});

test("a failed command tells the user what happened, and keeps what the domain layer said", async () => {
  const refusal = Object.assign(new Error("Client 409: Conference is not live"), { name: "ClientError" });
  vi.stubGlobal("window", { desktop: { domain: () => Promise.reject(refusal) } });
  const { callDomain } = await import("./desktopBridge.ts");
  await expect(callDomain("conf.end", { id: 7 })).rejects.toMatchObject({
    message: "Сервер отклонил запрос (код 409) — попробуйте ещё раз",
    name: "ClientError",
    cause: refusal,
  });
});
