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
  /** What a draft of the open merge would say; null while there is none. */
  let latest: string | null = null;

  store.subscribe(() => {
    const { step, isEdited, isSending, draft } = store.get();
    // What is being sent must not come back as a draft when it has arrived.
    if (isSending) return;
    const before = latest;
    latest = step === "merge" ? JSON.stringify(contentOf(store.get())) : null;
    if (latest === null || latest === before) return;
    // A draft that the user goes on with may have pages that can't be read just now, and one that waits is worth more than
    // what was only proposed.
    if (isEdited ? before !== null : !draft) saveSoon();
  });

  const show = (draft: MergeDraft | null) => store.change((old) => ({ ...old, draft }));

  /** Writes at once what was to be written soon. */
  function save() {
    if (timer === undefined) return;
    cancel();
    const draft = contentOf(store.get());
    inTurn(() => callDomain("docs.saveMergeDraft", { draft, group })).catch(() => {});
  }

  function saveSoon() {
    cancel();
    timer = setTimeout(save, REST_MS);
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

function contentOf({ title, pages }: UploadState) {
  const items = pages.map(({ path, kind, pageNumber, rotation = 0 }) => ({
    path,
    kind,
    pageNumber,
    rotation,
  }));
  return { title, items };
}
