/** Whether the data of two groups lie in the same database. */
export function shareDatabase(one: string, other: string) {
  return fileNamePart(one) === fileNamePart(other);
}

/** What the names of a group's files have of its short name. */
export function fileNamePart(shortName: string) {
  return shortName.toLowerCase().replace(/[^a-z0-9_-]/g, "");
}
