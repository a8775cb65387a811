import { pathToFileURL } from "node:url";
import type { SystemCard } from "./DesktopShell.ts";
import { SessionBus } from "./SessionBus.ts";

/** The cards of a system, and the number on the application's icon. */
export type SystemCards = {
  /** Tells whether the user has clicked the card, once it is gone. */
  show(card: SystemCard): Promise<boolean>;
  clear(): void;
  /** Whether the desktop took the number. */
  setCount(count: number): Promise<boolean>;
};

/** `entry` is the name of its file among the desktop's entries. */
type Application = { name: string; iconFile: string; entry: string };

const SERVICE = "org.freedesktop.Notifications";
const PATH = "/org/freedesktop/Notifications";
/** Whoever shows numbers on icons has this name. */
const LAUNCHER = "com.canonical.Unity";
const URGENCY = { normal: 1, critical: 2 };

/** Those of a Linux desktop. */
export function createBusCards({ name, iconFile, entry }: Application): SystemCards {
  const shown = new Map<unknown, (isClicked: boolean) => void>();
  let showsCount = false;
  const bus = new SessionBus({
    sender: SERVICE,
    onSignal(signal, [id]) {
      if (signal !== "ActionInvoked" && signal !== "NotificationClosed") return;
      const isClicked = signal === "ActionInvoked";
      if (isClicked && shown.has(id)) close(id);
      shown.get(id)?.(isClicked);
      shown.delete(id);
    },
  });
  const ask = (method: string, signature = "", body: unknown[] = []) =>
    bus.call({ service: SERVICE, path: PATH, method, signature, body });

  function close(id: unknown) {
    // It may have gone by itself.
    ask("CloseNotification", "u", [id]).catch(() => {});
  }

  return {
    async show({ title, body, isUrgent, isSilent }) {
      const abilities = await ask("GetCapabilities");
      const readsMarkup = Array.isArray(abilities) && abilities.includes("body-markup");
      const text = plain(body);
      const id = await ask("Notify", "susssasa{sv}i", [
        name,
        0,
        pathToFileURL(iconFile).href,
        plain(title),
        readsMarkup ? escapeMarkup(text) : text,
        ["default", "Открыть"],
        [
          ["desktop-entry", ["s", entry.replace(/\.desktop$/, "")]],
          ["urgency", ["y", isUrgent ? URGENCY.critical : URGENCY.normal]],
          isSilent ? ["suppress-sound", ["b", true]] : ["sound-name", ["s", "message-new-instant"]],
        ],
        -1,
      ]);
      return await new Promise((resolve) => shown.set(id, resolve));
    },

    clear() {
      for (const [id, end] of shown) {
        close(id);
        end(false);
      }
      // Another service would give their numbers to the cards of others.
      shown.clear();
    },

    async setCount(count) {
      // Most starts have nothing to tell.
      if (count === 0 && !showsCount) return true;
      showsCount = count > 0;
      const number = [
        ["count", ["x", count]],
        ["count-visible", ["b", count > 0]],
      ];
      const path = "/com/canonical/unity/launcherentry/1";
      await bus.tell(path, `${LAUNCHER}.LauncherEntry`, "Update", "sa{sv}", [
        `application://${entry}`,
        number,
      ]);
      const names = { service: "org.freedesktop.DBus", path: "/org/freedesktop/DBus" };
      const isThere = await bus.call({ ...names, method: "NameHasOwner", signature: "s", body: [LAUNCHER] });
      return isThere === true;
    },
  };
}

/** The bus carries no zero bytes. */
const plain = (text: string) => text.replaceAll("\0", "");

const escapeMarkup = (text: string) =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
