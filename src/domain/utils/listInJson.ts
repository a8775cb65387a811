/** The list that a JSON column holds; an empty one when it holds something else, or nothing that can be read. */
export function listInJson(json: string | null | undefined): unknown[] {
  try {
    const list: unknown = JSON.parse(json ?? "");
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/** The same for ids of the server. */
export function idsInJson(json: string | null | undefined) {
  return listInJson(json).filter((id): id is number => Number.isInteger(id));
}
