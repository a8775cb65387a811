/** The application's menu entry, also used on the desktop. */
export const linuxDesktopEntry = (command: string[]) =>
  entry("Настольное приложение Korvan", command, ["Categories=Office;"]);

export const linuxAutostartEntry = (command: string[]) =>
  entry("Запуск Korvan при входе в систему", command, [
    "X-GNOME-Autostart-enabled=true",
    "Categories=Office;",
  ]);

function entry(comment: string, command: string[], lastLines: string[]) {
  const lines = [
    "[Desktop Entry]",
    "Type=Application",
    "Name=Korvan",
    `Comment=${comment}`,
    `Exec=${command.map(quote).join(" ")}`,
    "Icon=korvan",
    "Terminal=false",
    ...lastLines,
  ];
  return lines.map((line) => `${line}\n`).join("");
}

/** The format takes a backslash twice: first as text of the file, then as part of the command. */
function quote(argument: string) {
  const literal = argument.replaceAll("%", "%%");
  if (!/[\s"'\\><~|&;$*?#()`]/.test(literal)) return literal;
  return `"${literal.replace(/["`$\\]/g, "\\$&").replaceAll("\\", "\\\\")}"`;
}
