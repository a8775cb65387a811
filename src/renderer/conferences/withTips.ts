/** Choices for `Segments`, whose hints show on hover. */
export function withTips<Option extends { hint?: string }>(options: readonly Option[]) {
  return options.map((option) => ({ ...option, title: option.hint }));
}
