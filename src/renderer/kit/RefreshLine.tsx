import { SyncLine } from "./controls/SyncLine.tsx";
import { useSettled } from "./hooks/useSettled.ts";

/** Says how a list stands to the server, as `useServerRefresh` knows it. */
export function RefreshLine({ isRefreshing, isOffline }: { isRefreshing: boolean; isOffline: boolean }) {
  // Lists ask again every few seconds while the server works, and a quick answer should not make them blink.
  const isSlow = useSettled(isRefreshing, 300) && isRefreshing;
  return (
    <SyncLine running={isSlow}>
      {isSlow
        ? "Синхронизация с сервером…"
        : isOffline && "Нет связи с сервером — показаны сохранённые данные"}
    </SyncLine>
  );
}
