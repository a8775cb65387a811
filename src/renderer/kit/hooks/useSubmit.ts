import { useState } from "react";
import { errorMessage } from "../../../domain/utils/errorMessage.ts";

/** Runs what a form is for, and tells whether it runs and why it failed. */
export function useSubmit<Args extends unknown[] = []>(send: (...args: Args) => Promise<void>) {
  const [state, setState] = useState<{ isBusy: boolean; error: string | null }>({
    isBusy: false,
    error: null,
  });

  async function submit(...args: Args) {
    setState({ isBusy: true, error: null });
    try {
      await send(...args);
      // What was sent just before this may have failed meanwhile.
      setState((old) => ({ ...old, isBusy: false }));
    } catch (error) {
      setState({ isBusy: false, error: errorMessage(error) });
    }
  }

  return { ...state, submit };
}
