import { useCallback, useEffect, useRef } from "react";
import { useCommands } from "../kit/hooks/useCommands.ts";
import { useEvery } from "../kit/hooks/useEvery.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";

export type ConferenceCommands = ReturnType<typeof useConference>["commands"];

type CommandName =
  | "join"
  | "end"
  | "members"
  | "copy"
  | "watch"
  | "newLink"
  | "findRecordings"
  | "transcribeAll"
  | `recording ${number}`
  | `transcribe ${number}`
  | `transcript ${number}`;

const REREAD_MS = 30_000;
const PATIENCE_MS = 1000;

/** One conference with all that belongs to it, and the commands of its page. */
export function useConference(id: number) {
  const isFirst = useRef(true);
  const onLateAnswer = useRef(() => {});
  const read = useCallback(() => {
    if (!isFirst.current) return callDomain("conf.get", { id });
    isFirst.current = false;
    return readAtOnce(id, () => onLateAnswer.current());
  }, [id]);
  const conference = useLiveData(read, "conferences-updated");
  const { reload } = conference;
  useEffect(() => {
    onLateAnswer.current = reload;
  }, [reload]);
  useEvery(REREAD_MS, reload);

  const { running, error, run } = useCommands<CommandName>();
  /** Every command leaves what it has changed in the database, from where the page is read again. */
  const change = (name: CommandName, command: () => Promise<unknown>) =>
    run(name, async () => {
      await command();
      await reload();
    });

  return { conference, commands: { running, error, run, change, reload } };
}

/** The first time the server adds to what is known here. A page waits for that only for a moment. */
async function readAtOnce(id: number, onLateAnswer: () => void) {
  const answer = callDomain("conf.get", { id });
  const patience = new Promise<true>((resolve) => setTimeout(resolve, PATIENCE_MS, true));
  const isLate = await Promise.race([answer.then(() => false), patience]);
  if (!isLate) return answer;
  answer.then(onLateAnswer, onLateAnswer);
  // The server is asked once, so a second question is answered from here.
  return callDomain("conf.get", { id });
}
