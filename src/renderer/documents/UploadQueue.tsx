/*
 * Shows the upload queue and lets the user retry, rename or remove a file that failed. The rows
 * come from `docs.uploadsState` and are read again on "docs-updated" and after each change made
 * here. One row at a time can turn into `UploadTitleForm`, which saves the new title and then
 * closes itself. Errors of retrying and removing share one line under the queue, while an error of
 * renaming stays in its form.
 */
import { useState } from "react";
import { failureText } from "../../domain/utils/humanizeError.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { TextInput } from "../kit/controls/Field.tsx";
import { FileQueue, FileRow } from "../kit/controls/FileRow.tsx";
import { useNewestError } from "../kit/hooks/useNewestError.ts";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";

type Upload = Answer<"docs.uploadsState">["rows"][number];

/**
 * Stands outside the component, so `useLiveData` gets the same function on every render.
 */
const readUploads = () => callDomain("docs.uploadsState");

/** The files that have not reached the server yet. Nothing when there are none. */
export function UploadQueue() {
  const { data, reload } = useLiveData(readUploads, "docs-updated");
  // The id of the row shown as a form, or null. Choosing another row closes the first form and
  // drops what was typed there.
  const [renamedId, setRenamedId] = useState<number | null>(null);
  const removal = useQuestion();
  // One submission serves the whole queue, so the retry buttons of failed rows turn busy together.
  const retrial = useSubmit(async () => {
    const sending = callDomain("docs.retryFailedUploads");
    // They are on their way at once, and for as long as the files need.
    await reload();
    // Waiting here keeps the buttons busy until the sending ends and lets its failure reach
    // `retrial.error`. The second reload then shows what became of the files.
    await sending;
    await reload();
  });
  const error = useNewestError([retrial.error, removal.error], data);
  // The question is still rendered for an empty queue, so a dialog does not vanish when the last
  // file leaves the queue while it is open. This return must stay below the hooks, which have to
  // run on every render.
  if (!data?.rows.length) return removal.question;

  return (
    <>
      <FileQueue title="Отправка документов">
        {data.rows.map((upload) =>
          upload.id === renamedId ? (
            <UploadTitleForm
              key={upload.id}
              upload={upload}
              onClose={() => {
                // Runs after saving and after cancelling alike, so the row comes back with what
                // the queue now holds.
                setRenamedId(null);
                reload();
              }}
            />
          ) : (
            <FileRow key={upload.id} name={nameOf(upload)} {...stateOf(upload)}>
              {upload.state === "failed" && (
                <>
                  <Button
                    tone="ghost"
                    small
                    title="Отправить заново все файлы из очереди"
                    busy={retrial.isBusy}
                    onClick={retrial.submit}
                  >
                    Повторить
                  </Button>
                  <Button tone="ghost" small onClick={() => setRenamedId(upload.id)}>
                    Изменить название
                  </Button>
                  <Button
                    tone="ghost-danger"
                    small
                    onClick={() =>
                      removal.ask({
                        title: "Удалить из очереди?",
                        text: `«${nameOf(upload)}» не отправлен на сервер и будет убран из очереди отправки.`,
                        // The reload waits for the deletion, or the file could still be among the
                        // rows. If the deletion fails, the reload is skipped.
                        act: async () => {
                          await callDomain("docs.deleteUpload", { uploadId: upload.id });
                          await reload();
                        },
                      })
                    }
                  >
                    Удалить
                  </Button>
                </>
              )}
            </FileRow>
          ),
        )}
      </FileQueue>
      {error && <ErrorLine>{error}</ErrorLine>}
      {removal.question}
    </>
  );
}

/**
 * The title is copied into state when the form appears, so a reload of the queue does not
 * overwrite what is being typed.
 */
function UploadTitleForm({ upload, onClose }: { upload: Upload; onClose: () => void }) {
  const [title, setTitle] = useState(upload.title);
  // Closes only after the call has succeeded; on failure the form stays open with the typed title
  // and the error.
  const { isBusy, error, submit } = useSubmit(async () => {
    await callDomain("docs.updateUploadTitle", { uploadId: upload.id, title: title.trim() });
    onClose();
  });
  return (
    <li>
      <form
        className="file-row"
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself and loading the page anew. A title
          // of nothing but spaces is then ignored without a message.
          event.preventDefault();
          if (title.trim()) submit();
        }}
      >
        <TextInput
          aria-label="Название документа"
          autoFocus
          value={title}
          onFocus={({ target }) => target.select()}
          onChange={({ target }) => setTitle(target.value)}
          onKeyDown={({ key }) => key === "Escape" && onClose()}
        />
        {error && <ErrorLine>{error}</ErrorLine>}
        <span className="file-row-commands">
          <Button type="submit" small busy={isBusy}>
            Сохранить
          </Button>
          <Button tone="ghost" small onClick={onClose}>
            Отмена
          </Button>
        </span>
      </form>
    </li>
  );
}

const nameOf = ({ title, pdf_filename }: Upload) => title || pdf_filename || "Документ";

/**
 * The result is spread into the props of `FileRow`. A sending file gets a `progress` of null, as
 * no share is known here; a waiting one gets no `progress`. States not named here are treated as
 * failed, with the reason added when there is one.
 */
function stateOf({ state, error }: Upload) {
  switch (state) {
    case "uploading":
      return { state: "Отправляется…", progress: null };
    case "pending":
      return { state: "ждёт отправки — уйдёт сам при появлении сети" };
    default:
      return { state: error ? `не отправлен: ${failureText(error)}` : "не отправлен", failed: true };
  }
}
