import { useState } from "react";
import { ContextMenu } from "../kit/ContextMenu.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";

type Props = { onExportAll: () => void; onImport: () => void };

/** All documents of the group as one file, out and in. */
export function ArchiveMenu({ onExportAll, onImport }: Props) {
  const [place, setPlace] = useState<{ x: number; y: number } | null>(null);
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
            { label: "Сохранить все документы в файл", icon: "download", onSelect: onExportAll },
            { label: "Загрузить архив документов", icon: "upload", onSelect: onImport },
          ]}
          onClose={() => setPlace(null)}
        />
      )}
    </>
  );
}
