type Invitation = {
  title: string;
  when?: string | null;
  url: string;
  password?: string | null;
  moderator?: boolean;
};

/** What one sends to those who shall come. */
export function buildConferenceInviteText({ title, when, url, password, moderator = false }: Invitation) {
  const lines = [
    title || "Без названия",
    moderator ? "Вы будете вести видеоконференцию" : "Присоединяйтесь к видеоконференции",
  ];
  if (when) lines.push(when);
  lines.push("", url);
  // The link of a moderator opens without one, and the password is not his to pass on.
  if (password && !moderator) lines.push("", `Пароль: ${password}`);
  return lines.join("\n");
}
