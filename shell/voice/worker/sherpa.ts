/*
 * Loads the speech library on demand and holds the settings shared by its engines. The import runs
 * inside the function, so a module that cannot be loaded rejects that call with a readable
 * message.
 */
import { availableParallelism } from "node:os";
import { errorMessage } from "../../../src/domain/utils/errorMessage.ts";
import { SPEECH_MODULE_MISSING } from "../../../src/domain/utils/voiceMessages.ts";

/** What every engine of the speech library is told. */
export const SHERPA_ENGINE = {
  numThreads: Math.min(availableParallelism(), 4),
  provider: "cpu",
  debug: false,
} as const;

export type Sherpa = Awaited<ReturnType<typeof loadSherpa>>;

export async function loadSherpa() {
  try {
    return (await import("sherpa-onnx-node")).default;
  } catch (cause) {
    throw new Error(`${SPEECH_MODULE_MISSING}: ${errorMessage(cause)}`, { cause });
  }
}
