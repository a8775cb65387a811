/*
 * Builds the application menu and hands it to the shell in one call. Apart from separators, the
 * items carry a label and a role, which leaves their action to the shell; only the last one runs
 * code from here, a message box with the version.
 */
import type { DesktopShell, MenuItem } from "../desktop/DesktopShell.ts";

/**
 * The type annotation keeps "separator" a literal; without it the property would widen to string
 * and not fit a menu item.
 */
const SEPARATOR: MenuItem = { type: "separator" };

/** Sets the menu of all windows. */
export function buildAppMenu(shell: DesktopShell, build: number | null) {
  const showAbout = () => {
    // Only null hides the build number; a build of 0 would still be shown.
    const buildText = build === null ? "" : ` (сборка ${build})`;
    shell.showMessageBox({
      title: "О программе",
      message: "Korvan",
      detail: `Версия ${shell.process.appVersion}${buildText}`,
      button: "Закрыть",
    });
  };

  shell.setApplicationMenu([
    { label: "Файл", items: [{ label: "Выход", role: "quit" }] },
    {
      label: "Правка",
      items: [
        { label: "Отменить", role: "undo" },
        { label: "Повторить", role: "redo" },
        SEPARATOR,
        { label: "Вырезать", role: "cut" },
        { label: "Копировать", role: "copy" },
        { label: "Вставить", role: "paste" },
        { label: "Выделить всё", role: "select-all" },
      ],
    },
    {
      label: "Вид",
      items: [
        { label: "Перезагрузить", role: "reload" },
        { label: "Перезагрузить без кэша", role: "reload-without-cache" },
        SEPARATOR,
        { label: "Фактический размер", role: "zoom-reset" },
        { label: "Увеличить", role: "zoom-in" },
        { label: "Уменьшить", role: "zoom-out" },
        SEPARATOR,
        { label: "Полный экран", role: "full-screen" },
      ],
    },
    { label: "Справка", items: [{ label: "О программе", run: showAbout }] },
  ]);
}
