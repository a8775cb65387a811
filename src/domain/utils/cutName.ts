const MAX_LENGTH = 200;

/** Names come from servers, and one without end would keep every screen that shows it busy for ever. */
export function cutName<Name extends string | null | undefined>(name: Name) {
  return name && name.length > MAX_LENGTH ? name.slice(0, MAX_LENGTH).toWellFormed() : name;
}
