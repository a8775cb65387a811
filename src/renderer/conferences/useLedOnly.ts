import { useState } from "react";
import type { ConferenceRow } from "../../domain/repositories/ConferenceRepository.ts";
import { idsInJson } from "../../domain/utils/listInJson.ts";
import { readLocalValue, writeLocalValue } from "../lib/localStore.ts";
import { useUserId } from "../profile/useUserId.ts";

const KEY = "korvan_conf_mine_v1";

/** The choice to see only the conferences that the user leads. It is kept for all windows of this computer. */
export function useLedOnly() {
  const [isChosen, setIsChosen] = useState(() => readLocalValue(KEY) === "1");
  const userId = useUserId("conferences-updated");
  const isOn = isChosen && userId !== null;

  return {
    isOn,
    isKnown: userId !== null,
    isWanted: ({ server_id, moderator_ids }: Pick<ConferenceRow, "server_id" | "moderator_ids">) =>
      // Whoever makes a conference leads it, and the server says so once it knows of it.
      !isOn || server_id === null || idsInJson(moderator_ids).includes(userId),
    toggle() {
      setIsChosen(!isChosen);
      writeLocalValue(KEY, isChosen ? "0" : "1");
    },
  };
}
