import { useCallback, useEffect, useRef } from "react";
import { useCommands } from "../kit/hooks/useCommands.ts";
import { useEvery } from "../kit/hooks/useEvery.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";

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
  const lateAnswer = useRef<Promise<Answer<"conf.get">> | null>(null);
  const readAgain = useRef(() => {});
  const read = useCallback(() => {
    const late = lateAnswer.current;
    lateAnswer.current = null;
    if (late) return late;
    if (!isFirst.current) return callDomain("conf.get", { id });
    isFirst.current = false;
    return readAtOnce(id, (answer) => {
      lateAnswer.current = answer;
      readAgain.current();
    });
  }, [id]);
  const conference = useLiveData(read, "conferences-updated");
  const { reload } = conference;
  useEffect(() => {
    readAgain.current = reload;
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
async function readAtOnce(id: number, onLateAnswer: (answer: Promise<Answer<"conf.get">>) => void) {
  const answer = callDomain("conf.get", { id });
  const patience = new Promise<true>((resolve) => setTimeout(resolve, PATIENCE_MS, true));
  const isLate = await Promise.race([answer.then(() => false), patience]);
  if (!isLate) return answer;
  // Also when it says that the conference is gone.
  const handOn = () => onLateAnswer(answer);
  answer.then(handOn, handOn);
  // The server is asked once, so a second question is answered from here.
  return callDomain("conf.get", { id });
}
