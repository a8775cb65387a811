import { useState } from "react";
import { ContextMenu } from "../kit/ContextMenu.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import type { useExport } from "./useExport.ts";
import type { useImport } from "./useImport.ts";

type Props = {
  exporting: Pick<ReturnType<typeof useExport>, "start">;
  importing: Pick<ReturnType<typeof useImport>, "pick">;
};

/** All documents of the group as one file, out and in. */
export function ArchiveMenu({ exporting, importing }: Props) {
  const [place, setPlace] = useState<{ x: number; y: number } | null>(null);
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
      <IconButton
        icon="layers"
        label="Экспорт и импорт документов"
        title="Архив библиотеки: сохранить все документы в файл-архив или загрузить их из архива"
        aria-haspopup="menu"
        aria-expanded={place !== null}
        onClick={({ currentTarget }) => {
          const { left, bottom } = currentTarget.getBoundingClientRect();
          setPlace({ x: left, y: bottom });
        }}
      />
      {place && (
        <ContextMenu
          {...place}
          items={[
            { label: "Сохранить все документы в файл", icon: "download", onSelect: askToExport },
            { label: "Загрузить архив документов", icon: "upload", onSelect: () => importing.pick(question) },
          ]}
          onClose={() => setPlace(null)}
        />
      )}
      {question.question}
    </>
  );
}
