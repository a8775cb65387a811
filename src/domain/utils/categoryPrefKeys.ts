type CategorySwitch =
  "pushCategoryChat" | "pushCategoryDocuments" | "pushCategoryConferences" | "pushCategorySharedAccess";

/** The setting that switches the notifications of a category. The service may send others, which have none. */
export const CATEGORY_PREF_KEYS: ReadonlyMap<string, CategorySwitch> = new Map<string, CategorySwitch>([
  ["chat", "pushCategoryChat"],
  ["documents", "pushCategoryDocuments"],
  ["conferences", "pushCategoryConferences"],
  ["shared_access", "pushCategorySharedAccess"],
]);
