import { failureText } from "../../domain/utils/humanizeError.ts";
import {
  NOT_KEPT,
  REAP_DEFERRED,
  REJECTED,
  type RefusedRows,
  TOO_LONG,
} from "../../domain/utils/syncNotes.ts";

/** What the journal says of a pull or a push besides its numbers: a failure, or what didn't go as it should. */
export function describeSyncNote(note: string) {
  if (note.startsWith(REAP_DEFERRED)) {
    const [count] = /\d+ из \d+/.exec(note) ?? [];
    return `В списке сервера не оказалось ${count} — на этом компьютере они пока остаются`;
  }
  if (note.startsWith(TOO_LONG)) {
    return `Не загружено, потому что слишком велико: ${note.slice(TOO_LONG.length)}`;
  }
  if (note.startsWith(NOT_KEPT)) {
    return `Не загружено, потому что сервер прислал неполные или незнакомые данные: ${note.slice(NOT_KEPT.length)}`;
  }
  if (note.startsWith(REJECTED)) return describeRefusals(note.slice(REJECTED.length));
  return failureText(note);
}

function describeRefusals(refusals: string) {
  try {
    const refused: RefusedRows[] = JSON.parse(refusals);
    return refused
      .map(({ names, reason }) => `Сервер не принял ${names.map(quote).join(", ")}: ${failureText(reason)}`)
      .join("; ");
  } catch {
    // Older notes have only the names.
    return `Сервер не принял ${refusals}`;
  }
}

const quote = (name: string) => `«${name}»`;
