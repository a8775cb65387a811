import type { EventChannel, ReportChannel, RequestChannel } from "../channelNames.ts";
import type { ContextMenuTarget } from "../DesktopShell.ts";

// The way of a message. Scripts run in a page in two worlds, which share the document but see none of each other's
// objects: the page's own world, and that of the desktop shell.
// 1. A screen calls the object `desktop`. `installBridge` has put it into the page's own world before any script of
//    the page ran; it packs the message into a text and posts that through a port.
// 2. At the other end of the port, in the shell's world, `watchPage` hands the text to a binding of the browser. The
//    binding is the only way out of a page, and scripts of the page cannot find it.
// 3. The browser passes the text on to the main process, where `PageLink` unpacks it and `Channels` calls the handler.
// 4. The answer comes back the same way: `PageLink` calls `receive` in the shell's world, the port carries the text
//    over, and `installBridge` settles the promise that the screen waits for. Events take this half of the way.

/** The page's end of the messages. `on` called while the page is being set up misses no event. */
export type PageTransport = {
  invoke<Request, Answer>(
    channel: RequestChannel<Request, Answer>,
    ...request: undefined extends Request ? [] : [NoInfer<Request>]
  ): Promise<Answer>;
  send<Report>(channel: ReportChannel<Report>, report: NoInfer<Report>): void;
  on<Event>(channel: EventChannel<Event>, listener: (event: Event) => void): void;
};

/** The same as it is carried out, where a channel is only a name. */
export type PlainTransport = {
  invoke(channel: string, payload?: unknown): Promise<unknown>;
  send(channel: string, payload?: unknown): void;
  on(channel: string, listener: (payload: unknown) => void): void;
};

/** From the application's code in the page. */
export type PageMessage =
  | { kind: "invoke"; id: number; channel: string; payload?: unknown }
  | { kind: "send"; channel: string; payload?: unknown }
  | { kind: "open-window"; url: string }
  | { kind: "close-window" };

/** To the application's code in the page. */
export type ShellMessage =
  | { kind: "event"; channel: string; payload?: unknown }
  | { kind: "reply"; id: number; payload?: unknown }
  | { kind: "failure"; id: number; message: string };

/** What the desktop shell's own code in the page tells it. */
export type PageNotice =
  | { kind: "ready" }
  | { kind: "loaded" }
  | { kind: "color"; color: string }
  | { kind: "pointer"; x: number; y: number }
  | { kind: "window-requested"; url: string }
  | { kind: "context-menu"; target: ContextMenuTarget }
  | { kind: "menu-item"; menu: MenuName; id: number }
  | { kind: "cover-cancelled" };

export type MenuName = "bar" | "context";

/** A menu as the page draws it; null is a separator. */
export type MenuEntry =
  | { label: string; entries: (MenuEntry | null)[] }
  | { label: string; id: number; isEnabled: boolean; keys: string[]; keysLabel: string };
