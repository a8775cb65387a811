/*
 * Times the list of 1,000 dialogs and the opening of a long one, on a test database filled through
 * the repositories themselves. The list is timed while each dialog has 20 messages; only then does
 * the last one grow to 2,000. `conversation` uses no chance, so the same arguments give the same
 * messages.
 */
import { createDialogRepository } from "../../src/domain/repositories/DialogRepository.ts";
import { MessageRepository } from "../../src/domain/repositories/MessageRepository.ts";
import type { ServerMessage } from "../../src/domain/repositories/messageMatches.ts";
import { medianDurationOf } from "../durations.ts";
import { openTestGroupDb } from "../openTestGroupDb.ts";
import type { Report } from "./run.ts";

export async function bench(report: Report) {
  const db = await openTestGroupDb();
  const dialogs = createDialogRepository(async () => db);
  const messages = new MessageRepository(async () => db);

  let longest = 0;
  for (let id = 1; id <= 1000; id++) {
    const uuid = `dialog-${id}`;
    longest = await dialogs.upsertFromServer({ id, uuid, title: `Чат № ${id}` });
    await messages.merge({ id: longest, uuid }, conversation(id, 20), "");
  }
  report("List 1,000 dialogs", await medianDurationOf(dialogs.getAll), "ms", 50);

  const dialog = { id: longest, uuid: "dialog-1000" };
  const sent = conversation(1000, 2000);
  // Stores the 2,000 messages outside the timing, so that the timed merges meet what is already
  // there.
  await messages.merge(dialog, sent, await messages.getVersion(longest));
  const openingMs = await medianDurationOf(async () => {
    await messages.merge(dialog, sent, await messages.getVersion(longest));
    await messages.getByDialog(longest);
  });
  report("Merge and read a dialog of 2,000 messages", openingMs, "ms", 50);
}

function conversation(dialogId: number, length: number) {
  return Array.from({ length }, (_, index): ServerMessage => {
    // Ids of different dialogs stay apart up to 10,000 messages each: dialog 7 has 70,000 onwards,
    // and its message 3 is 70,003, an answer.
    const id = dialogId * 10_000 + index;
    const isQuestion = index % 2 === 0;
    return {
      id,
      uuid: `message-${id}`,
      role: isQuestion ? "user" : "assistant",
      content: isQuestion
        ? "Когда истекает договор поставки?"
        : "Договор поставки действует до конца марта. ".repeat(60),
      created: new Date(Date.UTC(2026, 0, 1) + id * 1000).toISOString(),
    };
  });
}
