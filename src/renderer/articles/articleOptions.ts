/**
 * Fixed choices for an article's status and access, each pairing a code value with its Russian
 * label, plus shorter status words keyed by the same values as the status options.
 */
export const ArticleStatusOptions = [
  { value: "draft", label: "Черновик" },
  { value: "published", label: "Опубликован" },
  { value: "archived", label: "Архив" },
] as const;

export const ArticleAccessOptions = [
  { value: "link", label: "По ссылке" },
  { value: "public", label: "Публичная" },
  { value: "group_members", label: "Участники группы" },
  { value: "invitation_only", label: "По приглашению" },
] as const;

/** Short, for lists. */
export const ArticleStatusBadgeLabels: Record<string, string> = {
  draft: "Черновик",
  published: "Опубл.",
  archived: "Архив",
};
