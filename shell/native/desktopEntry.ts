import { quoteForEntry } from "../desktop/quoteForEntry.ts";

const DESCRIPTION = "Настольное приложение Korvan";

/** The application's menu entry, also used on the desktop. */
export const linuxDesktopEntry = (command: string[]) =>
  entry(DESCRIPTION, command.map(quoteForEntry), ["Categories=Office;"]);

/** The one that a package brings: a link can be the first thing that somebody opens. */
export const linuxPackageEntry = (program: string, windowClass: string) =>
  entry(
    DESCRIPTION,
    [quoteForEntry(program), "%u"],
    ["Categories=Office;", "MimeType=x-scheme-handler/korvan;", `StartupWMClass=${windowClass}`],
  );

export const linuxAutostartEntry = (command: string[]) =>
  entry("Запуск Korvan при входе в систему", command.map(quoteForEntry), [
    "X-GNOME-Autostart-enabled=true",
    "Categories=Office;",
  ]);

function entry(comment: string, command: string[], lastLines: string[]) {
  const lines = [
    "[Desktop Entry]",
    "Type=Application",
    "Name=Korvan",
    `Comment=${comment}`,
    `Exec=${command.join(" ")}`,
    "Icon=korvan",
    "Terminal=false",
    ...lastLines,
  ];
  return lines.map((line) => `${line}\n`).join("");
}
