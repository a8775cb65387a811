/*
 * Offers export and import of the documents in one menu. Export starts only after the user has
 * agreed to a question asked here, while import goes straight to `pick`, which gets the same
 * question object.
 */
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { MenuButton } from "../kit/MenuButton.tsx";
import type { useExport } from "./useExport.ts";
import type { useImport } from "./useImport.ts";

type Props = {
  exporting: Pick<ReturnType<typeof useExport>, "start">;
  importing: Pick<ReturnType<typeof useImport>, "pick">;
};

/** All documents of the group as one file, out and in. */
export function ArchiveMenu({ exporting, importing }: Props) {
  // Kept whole, since `pick` needs it too; what either of them asks appears where
  // `question.question` is rendered below.
  const question = useQuestion();

  function askToExport() {
    question.ask({
      title: "Сохранить все документы?",
      text: "Соберём все документы группы в один файл-архив и скачаем его в папку «Загрузки». Это может занять несколько минут.",
      confirmLabel: "Сохранить",
      tone: "accent",
      act: () => exporting.start(),
    });
  }

  return (
    <>
      <MenuButton
        icon="layers"
        label="Экспорт и импорт документов"
        title="Архив библиотеки: сохранить все документы в файл-архив или загрузить их из архива"
        items={[
          { label: "Сохранить все документы в файл", icon: "download", onSelect: askToExport },
          { label: "Загрузить архив документов", icon: "upload", onSelect: () => importing.pick(question) },
        ]}
      />
      {question.question}
    </>
  );
}
