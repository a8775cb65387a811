import type { DialogRepository } from "../../repositories/DialogRepository.ts";
import type { ChatEvents, Emit } from "../../utils/bridgeEvents.ts";
import type { DialogRow } from "../../utils/chat.ts";
import { isDefaultDialogTitle } from "../../utils/dialogTitle.ts";
import type { ServiceDialog } from "../client/dialogs.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import { currentWindowGroup, withWindowGroup } from "../groups/WindowGroupContext.ts";

type Needs = {
  dialogs: DialogRepository;
  client: Pick<SavrionClient, "getDialog">;
  emit: Emit<ChatEvents>;
};

const DIALOG_TITLE_PROBE_DELAYS_MS = [90_000, 210_000];

/** Takes over the names that the server finds for dialogs, some time after their first answers. */
export class DialogTitles {
  readonly #needs: Needs;
  /** By group and dialog. */
  readonly #dialogTitleProbes = new Map<string, NodeJS.Timeout[]>();

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** Answers the title when it is a new one. Without the server's dialog it asks for it. */
  async applyServerDialogTitle(dialog: DialogRow | null, detail?: ServiceDialog) {
    const { client, dialogs } = this.#needs;
    if (!dialog?.server_id) return null;
    const { title } = detail ?? (await client.getDialog(dialog.server_id));
    const found = typeof title === "string" ? title.trim() : "";
    if (isDefaultDialogTitle(found) || found === dialog.title?.trim()) return null;
    await dialogs.update(dialog.id, { title: found });
    return found;
  }

  /** Looks for a title twice after an answer. A dialog that is being looked at already is left to that. */
  scheduleDialogTitleProbe(dialogId: number) {
    const group = currentWindowGroup();
    const key = `${group} ${dialogId}`;
    if (this.#dialogTitleProbes.has(key)) return;
    const timers = DIALOG_TITLE_PROBE_DELAYS_MS.map((delayMs) =>
      setTimeout(async () => {
        const isLast = delayMs === DIALOG_TITLE_PROBE_DELAYS_MS.at(-1);
        const hasFound = await withWindowGroup(group, () => this.#probe(dialogId));
        if (hasFound || isLast) this.#clearDialogTitleProbes(key);
      }, delayMs).unref(),
    );
    this.#dialogTitleProbes.set(key, timers);
  }

  #clearDialogTitleProbes(key: string) {
    for (const timer of this.#dialogTitleProbes.get(key) ?? []) clearTimeout(timer);
    this.#dialogTitleProbes.delete(key);
  }

  async #probe(dialogId: number) {
    const { dialogs, emit } = this.#needs;
    try {
      const title = await this.applyServerDialogTitle(await dialogs.getById(dialogId));
      if (title) emit("dialogs-updated", { groupId: currentWindowGroup() ?? undefined });
      return title !== null;
    } catch {
      // The next pull brings the title, too.
      return false;
    }
  }
}
