/*
 * Checks how a rejected command is reworded for the user.
 */
import { expect, test, vi } from "vitest";

test("a failed command tells the user what happened, and keeps what the domain layer said", async () => {
  const refusal = Object.assign(new Error("Client 409: Conference is not live"), { name: "ClientError" });
  vi.stubGlobal("window", { desktop: { domain: () => Promise.reject(refusal) } });
  // Imported only after the stub is in place, because the module reads `window.desktop` as soon as
  // it is evaluated.
  const { callDomain } = await import("./desktopBridge.ts");
  await expect(callDomain("conf.end", { id: 7 })).rejects.toMatchObject({
    message: "Сервер отклонил запрос (код 409) — попробуйте ещё раз",
    name: "ClientError",
    cause: refusal,
  });
});
