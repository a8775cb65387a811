import type { DesktopBridge } from "../shell/bridge/DesktopBridge.ts";

/** What a command or a request gives: a value, a failure, or nothing for as long as the test runs. */
export type FakeAnswer =
  { data?: unknown; delayMs?: number } | { error: string; name?: string } | { pending: true };

export type FakeDesktop = {
  /** By command ("tags.list") or by member of the bridge ("pickFiles"). A test may change them at any time. */
  answers: Record<string, FakeAnswer>;
  /** Every command and request so far, in order. */
  calls: { name: string; payload: unknown }[];
  /**
   * Hands an event to the subscribers of a member, as soon as there are any:
   * `emit("onChatEvent", { kind: "tags-updated" })`.
   */
  emit: (member: keyof DesktopBridge, event: unknown) => Promise<void>;
};

declare global {
  interface Window {
    fakeDesktop: FakeDesktop;
  }
}

/**
 * Stands in for the main process: `await page.addInitScript(installFakeDesktop, { "tags.list": { data: [] } })`.
 * Playwright sends the function to the page as text, so it must not use anything from outside itself.
 * Without an answer a command gives nothing and a request gives `{ ok: true, items: [] }`.
 */
export function installFakeDesktop(answers: Record<string, FakeAnswer> = {}) {
  const subscribers: Record<string, Set<(event: unknown) => void>> = {};
  const fake: FakeDesktop = {
    answers,
    calls: [],
    emit: async (member, event) => {
      while (!subscribers[member]?.size) await new Promise(requestAnimationFrame);
      for (const callback of subscribers[member] ?? []) callback(event);
    },
  };

  async function answer(name: string, payload: unknown, otherwise?: unknown) {
    fake.calls.push({ name, payload });
    const given = fake.answers[name] ?? { data: otherwise };
    if ("pending" in given) return new Promise(() => {});
    if ("error" in given) throw Object.assign(new Error(given.error), { name: given.name ?? "Error" });
    if ("delayMs" in given) await new Promise((done) => setTimeout(done, given.delayMs));
    return structuredClone(given.data);
  }

  function member(name: string) {
    if (name === "platform") return "linux";
    if (name === "versions") return {};
    if (name === "line") return null;
    if (name === "domain") return (command: string, payload?: unknown) => answer(command, payload);
    if (name.startsWith("on")) {
      return (callback: (event: unknown) => void) => {
        subscribers[name] ??= new Set();
        subscribers[name].add(callback);
        return () => subscribers[name]?.delete(callback);
      };
    }
    return (...payload: unknown[]) => answer(name, payload, { ok: true, items: [] });
  }

  const desktop = new Proxy({}, { get: (_, name) => (typeof name === "string" ? member(name) : undefined) });
  Object.assign(window, { fakeDesktop: fake, desktop });
}
