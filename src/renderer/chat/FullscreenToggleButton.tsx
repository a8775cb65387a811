import { useEffect, useSyncExternalStore } from "react";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { createStore } from "../lib/createStore.ts";
import { callDomain, onChatEvent } from "../lib/desktopBridge.ts";
import { isModalOpen } from "../lib/isFormOpen.ts";

const askFor = (fullscreen: boolean) => callDomain("window.setFullscreen", { fullscreen });

/** Of the window, not of the dialog that happens to be open when it changes. */
const fullScreen = createStore(false);
onChatEvent(({ kind, payload }) => {
  if (kind === "fullscreen") fullScreen.change(() => payload.on);
});

/** Puts the window into full screen and out of it. Escape leaves it, unless something lies over the dialog. */
export function FullscreenToggleButton() {
  const isFull = useSyncExternalStore(fullScreen.subscribe, fullScreen.get);

  useEffect(() => {
    if (!isFull) return;
    const leave = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.defaultPrevented || isModalOpen()) return;
      // The window stays as it is when that fails.
      askFor(false).catch(() => {});
    };
    window.addEventListener("keydown", leave);
    return () => window.removeEventListener("keydown", leave);
  }, [isFull]);

  return (
    <IconButton
      icon={isFull ? "minimize2" : "maximize2"}
      label={isFull ? "Выйти из полного экрана" : "Полный экран"}
      title={isFull ? "Выйти из полного экрана (Esc)" : "Полный экран"}
      onClick={async () => {
        const state = await askFor(!isFull).catch(() => null);
        if (state) fullScreen.change(() => state.fullscreen);
      }}
    />
  );
}
