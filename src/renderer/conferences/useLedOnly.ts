import { useState } from "react";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { idsInJson } from "../../domain/utils/listInJson.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { readLocal, writeLocal } from "../lib/localStore.ts";

const KEY = "korvan_conf_mine_v1";

const readUserId = () => callDomain("chat.currentUserId");

/** The choice to see only the conferences that the user leads. It is kept for all windows of this computer. */
export function useLedOnly() {
  const [isChosen, setIsChosen] = useState(() => readLocal(KEY) === "1");
  // Who the user is on the server may come with the first refresh. Until then nobody can say what he leads.
  const userId = useLiveData(readUserId, "conferences-updated").data ?? null;
  const isOn = isChosen && userId !== null;

  return {
    isOn,
    isKnown: userId !== null,
    isWanted: ({ moderator_ids }: Pick<ConferenceRow, "moderator_ids">) =>
      !isOn || idsInJson(moderator_ids).includes(userId),
    toggle() {
      setIsChosen(!isChosen);
      writeLocal(KEY, isChosen ? "0" : "1");
    },
  };
}
