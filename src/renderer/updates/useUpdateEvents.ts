import { useEffect, useEffectEvent } from "react";
import type { EventSink, UpdateEvents } from "../../domain/utils/bridgeEvents.ts";
import { onUpdateEvent } from "../lib/desktopBridge.ts";

/** Hears how checks and downloads fare. Only the main window is told. */
export function useUpdateEvents(onEvent: EventSink<UpdateEvents>) {
  const take = useEffectEvent(onEvent);
  useEffect(() => onUpdateEvent((event) => take(event)), []);
}
