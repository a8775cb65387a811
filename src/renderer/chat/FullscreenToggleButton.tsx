import { useEffect, useState } from "react";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { callDomain, onChatEvent } from "../lib/desktopBridge.ts";

const askFor = (fullscreen: boolean) => callDomain("window.setFullscreen", { fullscreen });

/** Puts the window into full screen and out of it. Escape leaves it, unless something lies over the dialog. */
export function FullscreenToggleButton({ isCovered }: { isCovered: boolean }) {
  const [isFull, setIsFull] = useState(false);

  useEffect(
    () =>
      onChatEvent((event) => {
        if (event.kind === "fullscreen") setIsFull(event.payload.on);
      }),
    [],
  );

  useEffect(() => {
    if (!isFull || isCovered) return;
    const leave = (event: KeyboardEvent) => {
      // The window stays as it is when that fails.
      if (event.key === "Escape" && !event.defaultPrevented) askFor(false).catch(() => {});
    };
    window.addEventListener("keydown", leave);
    return () => window.removeEventListener("keydown", leave);
  }, [isFull, isCovered]);

  return (
    <IconButton
      icon={isFull ? "minimize2" : "maximize2"}
      label={isFull ? "Выйти из полного экрана" : "Полный экран"}
      title={isFull ? "Выйти из полного экрана (Esc)" : "Полный экран"}
      onClick={async () => {
        const state = await askFor(!isFull).catch(() => null);
        if (state) setIsFull(state.fullscreen);
      }}
    />
  );
}
