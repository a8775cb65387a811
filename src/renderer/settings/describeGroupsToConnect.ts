/** "" when a restored backup connects all its groups by itself. */
export function describeGroupsToConnect(groups: string[]) {
  if (groups.length === 0) return "";
  const names = new Intl.ListFormat("ru").format(groups.map((group) => `«${group}»`));
  return `Подключите потом заново: ${names} — данные появятся вместе с подключением.`;
}
