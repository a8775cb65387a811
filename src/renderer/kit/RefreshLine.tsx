import { ErrorLine } from "./controls/ErrorLine.tsx";
import { SyncLine } from "./controls/SyncLine.tsx";
import { useSettled } from "./hooks/useSettled.ts";
import type { ServerRefresh } from "./useServerRefresh.ts";

type Props = Pick<ServerRefresh, "isRefreshing" | "isOffline" | "failure" | "isLocal"> & {
  /** There is nothing to show, and what stands in its place says why. */
  isEmpty?: boolean;
};

/** Says how a list stands to the server, as `useServerRefresh` knows it. */
export function RefreshLine({ isRefreshing, isOffline, failure, isLocal, isEmpty = false }: Props) {
  // Lists ask again every few seconds while the server works, and a quick answer should not make them blink.
  const isSlow = useSettled(isRefreshing, 300) && isRefreshing;
  if (isLocal && failure && !isEmpty) return <ErrorLine>{failure}</ErrorLine>;
  const cause = isOffline ? "Нет связи с сервером" : "Сервер ответил ошибкой";
  return (
    <SyncLine running={isSlow}>
      {isSlow ? "Синхронизация с сервером…" : failure && !isEmpty && `${cause} — показаны сохранённые данные`}
    </SyncLine>
  );
}
