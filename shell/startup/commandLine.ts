const isDeepLink = (argument: string) => /^korvan:\/\//i.test(argument);

/** The first link of the application's scheme on a command line. */
export const extractDeeplink = (commandLine: readonly string[]) => commandLine.find(isDeepLink) ?? null;

/** Whoever made a link may have put words behind it, so a switch counts only before the first link. */
export function hasSwitch(commandLine: readonly string[], name: string) {
  const linkAt = commandLine.findIndex(isDeepLink);
  return commandLine.slice(0, linkAt < 0 ? undefined : linkAt).includes(name);
}
