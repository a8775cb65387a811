/** Ids are numbers in one place and text in another. A missing one equals nothing. */
export function isSameId(one: unknown, other: unknown) {
  return (one ?? null) !== null && String(one) === String(other);
}
