import { useCallback, useContext, useEffect, useRef } from "react";
import { useCommands } from "../kit/hooks/useCommands.ts";
import { useEvery } from "../kit/hooks/useEvery.ts";
import { TabShown } from "../kit/TabShown.ts";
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
const ASK_SERVER_MS = 300_000;

/** One conference with all that belongs to it, and the commands of its page. */
export function useConference(id: number) {
  // Others may have changed its links and members while nobody looked.
  const mustAskServer = useRef(true);
  const read = useCallback(() => {
    const refresh = mustAskServer.current;
    mustAskServer.current = false;
    return callDomain("conf.get", { id, refresh });
  }, [id]);
  const conference = useLiveData(read, "conferences-updated");
  const { reload } = conference;
  useEvery(REREAD_MS, reload);
  const askServer = useCallback(() => {
    mustAskServer.current = true;
    reload();
  }, [reload]);
  useEvery(ASK_SERVER_MS, askServer);

  const isShown = useContext(TabShown);
  useEffect(() => {
    if (!isShown) {
      mustAskServer.current = true;
      return;
    }
    if (mustAskServer.current) reload();
    window.addEventListener("focus", askServer);
    return () => window.removeEventListener("focus", askServer);
  }, [isShown, reload, askServer]);

  const { running, error, run, forgetError } = useCommands<CommandName>();
  /** Every command leaves what it has changed in the database, from where the page is read again. */
  const change = (name: CommandName, command: () => Promise<unknown>) =>
    run(name, async () => {
      await command();
      await reload();
    });

  return { conference, commands: { running, error, run, forgetError, change, reload } };
}
