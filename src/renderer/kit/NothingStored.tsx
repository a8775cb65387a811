import type { ReactNode } from "react";
import { LoadFailure } from "./LoadFailure.tsx";
import type { ServerRefresh } from "./useServerRefresh.ts";

type Props = {
  server: ServerRefresh;
  /** Takes the place of rows that are on their way: a group that was just connected gets its own now. */
  loading: ReactNode;
  /** What a list says that is empty on the server, too. */
  children: ReactNode;
};

/** Takes the place of a list of which this computer has no rows. */
export function NothingStored({ server, loading, children }: Props) {
  const { isRefreshing, failure, refresh } = server;
  if (failure) {
    return (
      <LoadFailure
        error={failure}
        isBusy={isRefreshing}
        reload={async () => refresh({ userRefresh: true })}
      />
    );
  }
  return isRefreshing ? loading : children;
}
