import { useCallback, useEffect, useRef, useState } from "react";

/** A state that falls back to its first value some time after it was last set. */
export function useTimedState<Value>(resting: Value, lastsMs: number) {
  const [value, setValue] = useState(resting);
  const [first] = useState(resting);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const set = useCallback(
    (next: Value) => {
      clearTimeout(timer.current);
      setValue(next);
      timer.current = setTimeout(() => setValue(first), lastsMs);
    },
    [first, lastsMs],
  );
  return [value, set] as const;
}
