import { createQueue } from "../../domain/utils/createQueue.ts";
import type { MergeDraft } from "../../main-domain/mergeDraftCommands.ts";
import type { Store } from "../lib/createStore.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import type { UploadState } from "./uploadState.ts";

const REST_MS = 800;

/** Keeps an unfinished merge on this computer, one for each group. What can't be kept is lost only with the window. */
export function createMergeDraft(store: Store<UploadState>, group: string | null) {
  // A draft that is still being written would outlive its removal.
  const inTurn = createQueue();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const show = (draft: MergeDraft | null) => store.change((old) => ({ ...old, draft }));

  /** Writes at once what was to be written soon. */
  function save() {
    if (timer === undefined) return;
    cancel();
    const { title, pages } = store.get();
    const items = pages.map(({ path, kind, pageNumber, rotation = 0 }) => ({
      path,
      kind,
      pageNumber,
      rotation,
    }));
    inTurn(() => callDomain("docs.saveMergeDraft", { draft: { title, items }, group })).catch(() => {});
  }

  function cancel() {
    clearTimeout(timer);
    timer = undefined;
  }

  return {
    save,

    /** Ends when the draft is on the disk as the user sees it, if that can be done. */
    async settle() {
      save();
      await inTurn(async () => {});
    },

    saveSoon() {
      cancel();
      timer = setTimeout(save, REST_MS);
    },

    load() {
      inTurn(async () => {
        const draft = await callDomain("docs.loadMergeDraft", { group });
        show(draft?.items.length ? draft : null);
      }).catch(() => {});
    },

    clear() {
      cancel();
      show(null);
      inTurn(() => callDomain("docs.clearMergeDraft", { group })).catch(() => {});
    },
  };
}
