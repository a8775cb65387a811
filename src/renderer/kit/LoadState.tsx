import type { ReactNode } from "react";
import { Loading } from "./controls/Loading.tsx";
import { LoadFailure } from "./LoadFailure.tsx";
import type { LiveData } from "./useLiveData.ts";

type Props<Data> = LiveData<Data> & {
  /** Takes the place of what is to come, in its size. */
  loading?: ReactNode;
  /** Takes the place of a list without rows. */
  empty?: ReactNode;
  /** A failure is one line among others, not a whole screen without its content. */
  inline?: boolean;
  children: (data: Data) => ReactNode;
};

/** What was read, or why it is not there. What came before a failure stays on view under a line about it. */
export function LoadState<Data>({
  data,
  error,
  reload,
  loading = <Loading />,
  empty,
  inline,
  children,
}: Props<Data>) {
  if (data === undefined && error === null) return loading;
  return (
    <>
      {error !== null && <LoadFailure error={error} reload={reload} inline={inline || data !== undefined} />}
      {data !== undefined && (empty && isEmptyList(data) ? empty : children(data))}
    </>
  );
}

/** A list comes as an array, or with it among the properties for `Rows`. */
function isEmptyList(data: unknown) {
  const rows = typeof data === "object" && data !== null && "rows" in data ? data.rows : data;
  return Array.isArray(rows) && rows.length === 0;
}
