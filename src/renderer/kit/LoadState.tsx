import type { ReactNode } from "react";
import { Loading } from "./controls/Loading.tsx";
import { LoadFailure } from "./LoadFailure.tsx";
import type { LiveData } from "./useLiveData.ts";

type Props<Data> = LiveData<Data> & {
  /** Takes the place of what is to come, in its size. */
  loading?: ReactNode;
  /** Takes the place of an empty list. */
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
  const isEmpty = Array.isArray(data) && data.length === 0;
  return (
    <>
      {error !== null && <LoadFailure error={error} reload={reload} inline={inline || data !== undefined} />}
      {data !== undefined && (isEmpty && empty ? empty : children(data))}
    </>
  );
}
