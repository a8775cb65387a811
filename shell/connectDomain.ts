import { join } from "node:path";
import { onGroupWorkEnd } from "../src/domain/services/groups/WindowGroupContext.ts";
import { emitInto, type UpdateEvents } from "../src/domain/utils/bridgeEvents.ts";
import { dispatch } from "../src/main-domain/dispatch.ts";
import { initDomain } from "../src/main-domain/initDomain.ts";
import { chatFlow, dailyBackup, installHost, savrionClient } from "../src/main-domain/services.ts";
import {
  emitVoiceEvent,
  isRoomOpen,
  setChatEventSink,
  setConferenceRoomProbe,
  setFullScreenSwitch,
  setPushTransport,
  setShortcutsTransport,
  setUpdateTransport,
  setVoiceEventSink,
} from "../src/main-domain/sinks.ts";
import { CHANNELS } from "./bridge/channels.ts";
import { createChatEventSink } from "./bridge/chatEventSink.ts";
import { registerDomainCalls } from "./bridge/domainCalls.ts";
import type { DesktopShell } from "./desktop/DesktopShell.ts";
import { createNativeSwitches } from "./native/nativeSwitches.ts";
import { createShortcutsBridge } from "./native/shortcuts.ts";
import { createPushBridge } from "./push/createPushBridge.ts";
import { installRooms } from "./rooms/installRooms.ts";
import { followSystemProxy } from "./startup/followSystemProxy.ts";
import { createUpdaterBridge } from "./updates/createUpdaterBridge.ts";
import { createVoiceLog } from "./voice/createVoiceLog.ts";
import { createSpeechCommands } from "./voice/speechCommands.ts";
import { VoiceBridge } from "./voice/VoiceBridge.ts";
import type { WindowRegistry } from "./windows/WindowRegistry.ts";

/** Gives the domain layer what only the main process has, and the windows a road to it. */
export function connectDomain(shell: DesktopShell, windows: WindowRegistry) {
  followSystemProxy();
  installHost({
    encryption: shell.encryption,
    documentsFolder: shell.folder("documents"),
    downloadsFolder: shell.folder("downloads"),
    openPath: (path) => shell.openPath(path),
    showItemInFolder: (path) => shell.showItemInFolder(path),
    nativeSwitches: createNativeSwitches(),
    shellVersion: () => shell.process.versions.chromium ?? null,
  });
  const speechCommands = createSpeechCommands({
    voiceBridge: new VoiceBridge({
      emit: emitVoiceEvent,
      log: createVoiceLog(join(shell.folder("userData"), "logs")),
    }),
    resolveEngine: (request) => dispatch("voice.resolveEngine", request),
    resourcesFolder: shell.process.resourcesFolder,
  });
  registerDomainCalls(shell, windows, dispatch, speechCommands);

  setChatEventSink(createChatEventSink(shell, windows));
  setVoiceEventSink((event) => windows.mainWindow?.page.send(CHANNELS.voiceEvent, event));
  const rooms = installRooms(shell, windows, () => emitVoiceEvent("meeting-entered", {}));
  setConferenceRoomProbe(rooms);
  onGroupWorkEnd(rooms.closeRoomsOf);
  const isInConference = () => isRoomOpen(null, null);
  setPushTransport(createPushBridge(shell, windows, dispatch, isInConference));
  // The desktop is no part of the demo: its pins and entries are those that somebody works with.
  if (process.env.KORVAN_DEMO !== "1") setShortcutsTransport(createShortcutsBridge(shell));
  const updaterBridge = createUpdaterBridge({
    shell,
    dispatch,
    sendEvent: emitInto<UpdateEvents>((event) => windows.mainWindow?.page.send(CHANNELS.updateEvent, event)),
    isInConference,
  });
  setUpdateTransport(updaterBridge);
  setFullScreenSwitch((pageId, on) => {
    const window = shell.windows().find((other) => other.page.id === pageId);
    window?.setFullScreen(on);
    return window?.isFullScreen() ?? false;
  });
  shell.on("woken", chatFlow.lookAfterSleep);
  shell.on("quit-started", () => dailyBackup.pause());
  shell.on("quit-called-off", () => dailyBackup.resume());
  // The browser ends more slowly than a file is written.
  shell.on("quit-ended", () => void savrionClient.storeRenewedCookies());
  // The databases open while the first window does. What fails here is tried again by the first command, which can
  // tell of it.
  initDomain().catch(() => {});
  return { dispatch, updaterBridge };
}
