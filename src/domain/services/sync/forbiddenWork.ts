import type { MappedType } from "../../repositories/EntitySyncMapRepository.ts";
import type { SyncNeeds } from "./entitySync.ts";

const NO_RIGHT = "Не хватает прав — попросите их у администратора группы.";
const NO_RIGHT_TO_TEXT = "Ваш текст — в черновике. Права даёт администратор группы.";

type Row = { id: number; server_id: number | null };

/** Gathers what the user has no right to, so that he hears of it once: of a new row only the first time. */
export function forbiddenWork(
  { syncMap, tellUser }: Pick<SyncNeeds, "syncMap" | "tellUser">,
  type: MappedType,
) {
  const takenBack = new Set<string>();
  const waiting = new Set<string>();
  let hasDrafts = false;

  return {
    async add({ id, server_id }: Row, name: string) {
      if (server_id !== null) takenBack.add(name);
      else if (await syncMap.noteTold(type, id)) waiting.add(name);
    },

    /** What was written there is a draft by now. */
    addDraft() {
      hasDrafts = true;
    },

    async tell() {
      const message = hasDrafts ? NO_RIGHT_TO_TEXT : NO_RIGHT;
      if (takenBack.size > 0)
        await tellUser({ title: `Изменения не приняты: ${inQuotes(takenBack)}`, message });
      if (waiting.size > 0)
        await tellUser({ title: `Пока не отправлено: ${inQuotes(waiting)}`, message: NO_RIGHT });
    },
  };
}

const inQuotes = (names: Set<string>) => Array.from(names, (name) => `«${name}»`).join(", ");
