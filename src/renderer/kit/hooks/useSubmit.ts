import { useState } from "react";
import { errorMessage } from "../../../domain/utils/errorMessage.ts";

/** Runs what a form is for, and tells whether it runs and why it failed. */
export function useSubmit(send: () => Promise<void>) {
  const [state, setState] = useState<{ isBusy: boolean; error: string | null }>({
    isBusy: false,
    error: null,
  });

  async function submit() {
    setState({ isBusy: true, error: null });
    try {
      await send();
      setState({ isBusy: false, error: null });
    } catch (error) {
      setState({ isBusy: false, error: errorMessage(error) });
    }
  }

  return { ...state, submit };
}
