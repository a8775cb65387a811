/*
 * Shows a form that asks for the link of a recording and, if wanted, a title and description, and
 * sends them to the domain as an import. useFields holds what is typed, and useSubmit gives the
 * props that FormModal needs to send it.
 */
import { Field, TextArea, TextInput } from "../kit/controls/Field.tsx";
import { FormModal } from "../kit/FormModal.tsx";
import { useFields } from "../kit/hooks/useFields.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { callDomain } from "../lib/desktopBridge.ts";

type Props = { onClose: () => void; onImported: () => void };

/** Makes a conference of a recording that lies on the video server. */
export function ConferenceImportModal({ onClose, onImported }: Props) {
  const { values, field } = useFields({ playbackUrl: "", title: "", description: "" });
  // An error thrown in here, by the check or by the call, ends the submit before onImported.
  const form = useSubmit(async () => {
    const playbackUrl = values.playbackUrl.trim();
    if (!playbackUrl) throw new Error("Вставьте ссылку на запись");
    // Blank optional fields go as undefined, not as empty strings: a title of three spaces trims
    // to "" and is left unset.
    await callDomain("conf.import", {
      playbackUrl,
      title: values.title.trim() || undefined,
      description: values.description.trim() || undefined,
    });
    // Reached only once the import has succeeded.
    onImported();
  });

  return (
    <FormModal
      {...form}
      title="Импорт видеоконференции"
      submitLabel="Импортировать"
      busyLabel="Импортируем…"
      width={520}
      onClose={onClose}
    >
      <Field label="URL записи *" hint="Вставьте ссылку на запись видеоконференции">
        <TextInput
          {...field("playbackUrl")}
          autoFocus
          placeholder="https://video.example/playback/presentation/2.3/..."
        />
      </Field>
      <Field label="Название (необязательно)">
        <TextInput {...field("title")} placeholder="Оставьте пустым для автоопределения" maxLength={255} />
      </Field>
      <Field label="Описание (необязательно)">
        <TextArea {...field("description")} rows={3} placeholder="Краткое описание" />
      </Field>
    </FormModal>
  );
}
