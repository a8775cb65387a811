import { setTimeout } from "node:timers/promises";
import type { SyncedRow } from "../domain/repositories/syncedRows.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { plainValue } from "../domain/utils/plainValue.ts";
import { endOfflineCooldown, isOfflineCooldown, noteOfflineFailure } from "./offlineCooldown.ts";
import { emitChatEvent } from "./sinks.ts";

/** What a form has changed. All other fields stay as they are by now. */
type Edit<Fields> = {
  fields: Fields;
  /** What the user knows to stand there. Without it newer text is replaced unasked. */
  seen?: object | null;
};

/** With something `unseen` nothing was saved. */
export type SavedRow = { id: number; unseen?: object };

type EditedRows<Row, Fields> = {
  getById: (id: number) => Promise<Row | null>;
  update: (id: number, fields: Fields) => Promise<unknown>;
  /** Brings the row as the server has it, and what else tells whether the fields can be changed. */
  refresh: (row: Row, fields?: Fields) => Promise<unknown>;
  /** For a change that was made without it. */
  sendAfterList: (id: number) => Promise<void>;
  /** Lets the windows show what has come with it. */
  changeEvent: "articles-updated" | "tags-updated" | "conferences-updated";
  /** Tells the user that there is no such row any more. */
  notFound: string;
};

/** Who has no connection hears so at once; only a server that is silent should not hold up a save for long. */
const PATIENCE_MS = 6000;
/** For a server that was not reached a moment ago. It may be back, and then what others wrote meanwhile is there. */
const SHORT_PATIENCE_MS = 3000;

/** What is returned changes a row here, unless that would replace what others have written since the user saw it. */
export function rowEditor<Row extends SyncedRow, Fields extends object>(rows: EditedRows<Row, Fields>) {
  return async (id: number, { fields, seen }: Edit<Fields>): Promise<SavedRow> => {
    const isNewest = !seen || (await bringNewest(rows, id, fields));
    const row = await rows.getById(id);
    const isGone = !row || row.sync_state === "pending_delete";
    const unseen = isGone ? null : findUnseen(row, { fields, seen });
    if (isGone || unseen) emitChatEvent(rows.changeEvent, {});
    if (isGone) throw new Error(rows.notFound);
    if (unseen) return { id, unseen };
    if (Object.values(fields).some((value) => value !== undefined)) {
      await rows.update(id, fields);
      // The connection may be back a moment later, and would replace what others have written meanwhile.
      if (!isNewest) await rows.sendAfterList(id);
    }
    return { id };
  };
}

/**
 * For a row that somebody wants to see or change, as long as the server doesn't take too long. Answers whether the row is
 * as it stands there.
 */
export async function bringNewest<Row extends SyncedRow, Fields>(
  { getById, refresh }: Pick<EditedRows<Row, Fields>, "getById" | "refresh">,
  id: number,
  fields?: Fields,
) {
  const known = await getById(id);
  return !known?.server_id || (await withinPatience(() => refresh(known, fields)));
}

async function withinPatience(refresh: () => Promise<unknown>) {
  const patienceMs = isOfflineCooldown() ? SHORT_PATIENCE_MS : PATIENCE_MS;
  const refreshed = refresh().then(
    () => {
      endOfflineCooldown();
      return true;
    },
    (error) => {
      noteOfflineFailure(error);
      console.warn("[main-domain] edited row not refreshed:", errorMessage(error));
      return false;
    },
  );
  return Promise.race([refreshed, setTimeout(patienceMs, false)]);
}

/** What others have written since into fields that are to be replaced; null when there is nothing of the kind. */
export function findUnseen(row: object, { fields, seen }: Edit<object>) {
  if (!seen) return null;
  const [before, wanted] = [new Map(Object.entries(seen)), new Map(Object.entries(fields))];
  const unseen = Object.entries(row).filter(
    ([name, value]) =>
      wanted.get(name) !== undefined && !isSame(value, wanted.get(name)) && !isSame(value, before.get(name)),
  );
  return unseen.length > 0 ? Object.fromEntries(unseen) : null;
}

const isSame = (one: unknown, other: unknown) => plainValue(one) === plainValue(other);
