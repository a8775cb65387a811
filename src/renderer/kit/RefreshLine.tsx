import { SyncLine } from "./controls/SyncLine.tsx";

/** Says how a list stands to the server, as `useServerRefresh` knows it. */
export function RefreshLine({ isRefreshing, isOffline }: { isRefreshing: boolean; isOffline: boolean }) {
  return (
    <SyncLine running={isRefreshing}>
      {isRefreshing
        ? "Синхронизация с сервером…"
        : isOffline && "Нет связи с сервером — показаны сохранённые данные"}
    </SyncLine>
  );
}
