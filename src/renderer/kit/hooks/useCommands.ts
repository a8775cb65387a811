import { useState } from "react";
import { errorMessage } from "../../../domain/utils/errorMessage.ts";

/**
 * For a page with commands that may run side by side: tells which do, and why the last one failed, until another begins.
 */
export function useCommands<Name extends string>() {
  const [running, setRunning] = useState<ReadonlySet<Name>>(new Set());
  const [error, setError] = useState<string | null>(null);

  async function run(name: Name, command: () => Promise<unknown>) {
    setError(null);
    setRunning((old) => new Set(old).add(name));
    try {
      await command();
    } catch (error) {
      setError(errorMessage(error));
    } finally {
      setRunning((old) => old.difference(new Set([name])));
    }
  }

  return { running, error, run, forgetError: () => setError(null) };
}
