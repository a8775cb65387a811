import { useTimedState } from "./useTimedState.ts";

/** One line that reports how an action went, and leaves by itself. */
export const useNotice = () => useTimedState<string | null>(null, 6000);
