/*
 * Starts a private message bus and plays the desktop's part on it. Notifications sent there become
 * cards in a list, closing one removes it and signals that to the sender, and launcher updates are
 * collected as they come. The two names are requested last, when the service and the listener are
 * in place, and the address is handed out only after both requests have succeeded.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { createInterface } from "node:readline";
import { createClient, type MessageBus } from "@homebridge/dbus-native";
import { expect, onTestFinished } from "vitest";
import { socketOf } from "../shell/desktop/SessionBus.ts";

type Card = { id: number; title: string; body: string; hints: Record<string, unknown> };

declare module "@homebridge/dbus-native" {
  interface MessageBus {
    requestName(name: string, flags: number, callback: (error: unknown) => void): void;
    exportInterface(service: object, path: string, description: object): void;
  }
}

const SERVICE = "org.freedesktop.Notifications";
const PATH = "/org/freedesktop/Notifications";

/** A D-Bus of its own, with a notification service and a launcher that note what they get. */
export async function startSessionBus({ abilities = ["body", "actions", "body-markup"] } = {}) {
  const daemon = spawn("dbus-daemon", ["--session", "--nofork", "--nopidfile", "--print-address=1"], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  onTestFinished(() => void daemon.kill());
  // The daemon prints its address as its first line, so nobody can connect before this has
  // arrived.
  const [address] = (await once(createInterface(daemon.stdout), "line")) as [string];
  const bus = createClient({ stream: socketOf(address) });

  const cards: Card[] = [];
  const counts: unknown[] = [];
  let lastId = 0;
  const service = {
    GetCapabilities: () => abilities,
    Notify(
      _app: string,
      _replaces: number,
      _icon: string,
      title: string,
      body: string,
      _actions: string[],
      hints: [string, [unknown, [unknown]]][],
    ) {
      lastId += 1;
      // Each hint comes as its name and a variant, which holds a type and a list with the one
      // value: `["urgency", [type, [1]]]` becomes `{ urgency: 1 }`.
      const values = Object.fromEntries(hints.map(([name, [, [value]]]) => [name, value]));
      cards.push({ id: lastId, title, body, hints: values });
      return lastId;
    },
    CloseNotification: (id: number) => end(id, 3),
  };
  const signal = (name: string, signature: string, body: unknown[]) =>
    bus.sendSignal(PATH, SERVICE, name, signature, body);

  function end(id: number, reason: number) {
    const index = cards.findIndex((card) => card.id === id);
    // An unknown id, or one closed before, sends no second signal.
    if (index < 0) return;
    // Removed in place, since the caller holds this same array.
    cards.splice(index, 1);
    signal("NotificationClosed", "uu", [id, reason]);
  }

  bus.exportInterface(service, PATH, {
    name: SERVICE,
    methods: {
      GetCapabilities: ["", "as"],
      Notify: ["susssasa{sv}i", "u"],
      CloseNotification: ["u", ""],
    },
  });
  // The last answers may come after the end.
  bus.connection.on("error", () => {});
  // A bus passes broadcast signals only to connections that have asked for them.
  bus.addMatch("type='signal',interface='com.canonical.Unity.LauncherEntry'");
  bus.connection.on("message", ({ member, body }: { member?: string; body?: unknown[] }) => {
    if (member === "Update") counts.push(body);
  });
  for (const name of [SERVICE, "com.canonical.Unity"]) await own(bus, name);

  return {
    address,
    /** Those that are to be seen now. */
    cards,
    counts,
    /** The user clicks the card of this title. */
    async click(title: string) {
      // The notification may still be on its way. Of several cards with this title the oldest is
      // clicked, and it stays in the list.
      await expect.poll(() => cards.map((card) => card.title)).toContain(title);
      const card = cards.find((candidate) => candidate.title === title);
      signal("ActionInvoked", "us", [card?.id, "default"]);
    },
    dismiss: (id: number) => end(id, 2),
    stop: () => void daemon.kill(),
  };
}

function own(bus: MessageBus, name: string) {
  return new Promise<void>((resolve, reject) => {
    bus.requestName(name, 0, (error) => (error ? reject(error) : resolve()));
  });
}
