import { useLayoutEffect, useRef } from "react";

/** The value as it was last rendered, for functions that are called later and must not change with it. */
export function useLatest<Value>(value: Value) {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
