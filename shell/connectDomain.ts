import { dispatch } from "../src/main-domain/dispatch.ts";
import { initDomain } from "../src/main-domain/initDomain.ts";
import { installHost, savrionClient } from "../src/main-domain/services.ts";
import {
  setChatEventSink,
  setFullScreenSwitch,
  setShortcutsTransport,
  setVoiceEventSink,
} from "../src/main-domain/sinks.ts";
import { CHANNELS } from "./bridge/channels.ts";
import { createChatEventSink } from "./bridge/chatEventSink.ts";
import { registerDomainCalls } from "./bridge/domainCalls.ts";
import type { DesktopShell } from "./desktop/DesktopShell.ts";
import { createShortcutsBridge } from "./native/shortcuts.ts";
import type { WindowRegistry } from "./windows/WindowRegistry.ts";

/** Gives the domain layer what only the main process has, and the windows a road to it. */
export function connectDomain(shell: DesktopShell, windows: WindowRegistry) {
  installHost({
    encryption: shell.encryption,
    documentsFolder: shell.folder("documents"),
    shellVersion: () => shell.process.versions.chromium ?? null,
  });
  registerDomainCalls(shell, windows, dispatch);

  setChatEventSink(createChatEventSink(shell, windows));
  setVoiceEventSink((event) => windows.mainWindow?.page.send(CHANNELS.voiceEvent, event));
  setShortcutsTransport(createShortcutsBridge(shell));
  setFullScreenSwitch((pageId, on) => {
    const window = shell.windows().find((other) => other.page.id === pageId);
    window?.setFullScreen(on);
    return window?.isFullScreen() ?? false;
  });
  // The browser ends more slowly than a file is written.
  shell.on("quit-ended", () => void savrionClient.storeRenewedCookies());
  // The databases open while the first window does. What fails here is tried again by the first command, which can
  // tell of it.
  initDomain().catch(() => {});
  return dispatch;
}
