import { useEffect, useState } from "react";

/** The value as it was when it last rested for a while: a list is searched for it, and not for every letter typed. */
export function useSettled<Value>(value: Value, restMs = 400) {
  const [settled, setSettled] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), restMs);
    return () => clearTimeout(timer);
  }, [value, restMs]);
  return settled;
}
